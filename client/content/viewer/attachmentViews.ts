import type { ComponentType, ReactNode } from "react";
import { lazyCode } from "../../frame/layout/lazyView.tsx";
import type { Attachment } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import type { ViewerProps } from "./ViewerFrame.tsx";
import type { ViewerKind } from "./viewerState.ts";

export interface AttachmentCardProps {
  attachment: Attachment;
  /** Changes when the message is edited. */
  sourceRevision: string;
  assetToken: string;
  onOpen(): void;
  /** Opens the file as what it is. */
  onOpenPlain(): void;
  /** The file's ordinary card, for when it turns out to be nothing more. */
  children: ReactNode;
}

/** A feature above that knows more about some files of a kind. Where it does not, its views draw their children. */
export interface AttachmentViews {
  readonly Card: ComponentType<AttachmentCardProps>;
  readonly Viewer: ComponentType<ViewerProps & { children: ReactNode }>;
}

type LoadViews = () => Promise<AttachmentViews>;

declare module "../../runtime/runtime.ts" {
  interface Feature {
    /** Loaded with the first file of the kind. */
    readonly attachmentViews?: { readonly [Kind in ViewerKind]?: LoadViews };
  }
}

const lazyViews = new WeakMap<LoadViews, AttachmentViews>();

/** Until their code is there, they draw their children too. A load that fails is thrown to the nearest boundary. */
export function findAttachmentViews(app: AppRuntime, kind: ViewerKind): AttachmentViews | undefined {
  const load = app.features.find((feature) => feature.attachmentViews?.[kind])?.attachmentViews?.[kind];
  if (!load) return undefined;
  const views = lazyViews.get(load) ?? {
    Card: lazyCode(async () => (await load()).Card, childrenOf).View,
    Viewer: lazyCode(async () => (await load()).Viewer, childrenOf).View,
  };
  lazyViews.set(load, views);
  return views;
}

function childrenOf({ children }: { children: ReactNode }): ReactNode {
  return children;
}

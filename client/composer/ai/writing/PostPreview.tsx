import { type ReactNode, useCallback, useState } from "react";
import { mediaBubbleWidth } from "../../../content/media/albumLayout.ts";
import { fitMediaSize, mediaMaxWidthPx, mediaTextMinWidthPx } from "../../../content/media/mediaSize.ts";
import { Avatar } from "../../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../../core/avatars/avatarLookRules.ts";
import "./PostPreview.css";

export interface PostPlace {
  title: string;
  avatarSrc: string | undefined;
  type: "group" | "channel";
}

interface PostPreviewProps {
  place: PostPlace;
  cover: File | undefined;
  hasText: boolean;
  onReplaceCover(): void;
  /** The post's text. */
  children: ReactNode;
}

const TEXT_ONLY_WIDTH = 560;

/** The post as large as the chat will show it. */
export function PostPreview({ place, cover, hasText, onReplaceCover, children }: PostPreviewProps) {
  const [measured, setMeasured] = useState<{ cover: File; ratio: number }>();
  const { width, height } = fitMediaSize(measured?.cover === cover ? measured?.ratio : 1);
  const { bubbleWidth } = mediaBubbleWidth(width, hasText, mediaMaxWidthPx, mediaTextMinWidthPx);
  const isGroup = place.type === "group";
  const showCover = useCallback(
    (image: HTMLImageElement) => {
      if (!cover) return;
      const address = (image.src = URL.createObjectURL(cover));
      return () => URL.revokeObjectURL(address);
    },
    [cover],
  );

  return (
    <div className="aiPostStage canvas">
      <p>{isGroup ? "Предпросмотр в группе" : "Предпросмотр в канале"}</p>
      <article
        className="postPreview"
        data-tone={avatarTone(place.title, place.type)}
        style={{ maxWidth: cover ? bubbleWidth : TEXT_ONLY_WIDTH }}
      >
        <header>
          <Avatar title={place.title} kind={place.type} src={place.avatarSrc} />
          <div>
            <strong>{place.title}</strong>
            <small>{isGroup ? "Группа" : "Канал"}</small>
          </div>
        </header>
        {cover && (
          <div className="postCover" style={{ maxWidth: width }}>
            <img
              ref={showCover}
              alt="Обложка поста"
              style={{ aspectRatio: width / height }}
              onLoad={({ currentTarget: image }) =>
                setMeasured({ cover, ratio: image.naturalWidth / image.naturalHeight })
              }
            />
            <button type="button" onClick={onReplaceCover}>
              Заменить
            </button>
          </div>
        )}
        {children}
      </article>
    </div>
  );
}

import { useEffect, useEffectEvent } from "react";
import { secureUuid } from "../../core/requests/secureUuid.ts";
import type { Typed } from "../../frame/forms/oldTyped.ts";
import { useApp } from "../../runtime/context.ts";
import { currentUserId } from "../../session/login.ts";
import { draftRepository } from "./draftStore.ts";

export interface ChosenPhoto {
  readonly photo?: File;
  /** Where the device has it. */
  readonly photoPlace?: string;
}

/** A form keeps no files on the device, so the photo lies beside those of the drafts, and the form knows where. */
export function useKeptPhoto({ typed, type, forget }: Typed<ChosenPhoto>) {
  const app = useApp();
  const userId = currentUserId(app);
  const files = app.resource(draftRepository);
  const { photo, photoPlace } = typed;

  const take = useEffectEvent((found: File | undefined) => {
    if (found && !photo) type({ photo: found });
  });
  useEffect(() => {
    if (photo || !photoPlace) return;
    let isWanted = true;
    files.loadFiles(userId, photoPlace).then(
      ([found]) => isWanted && take(found),
      (error: unknown) => console.warn("[forms] the photo was not read", error),
    );
    return () => void (isWanted = false);
  }, [files, userId, photo, photoPlace]);

  function keep(place: string, photos: readonly File[]) {
    files
      .putFiles(userId, place, photos)
      .catch((error: unknown) => console.warn("[forms] the photo would not outlive the page", error));
  }

  return {
    choose(chosen: File) {
      const place = photoPlace ?? `form:${secureUuid()}`;
      type({ photo: chosen, photoPlace: place });
      keep(place, [chosen]);
    },
    drop() {
      type({ photo: undefined, photoPlace: undefined });
      if (photoPlace) keep(photoPlace, []);
    },
    /** With the rest of the form. */
    forget() {
      forget();
      if (photoPlace) keep(photoPlace, []);
    },
  };
}

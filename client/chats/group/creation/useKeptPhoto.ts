import { useEffect, useEffectEvent } from "react";
import { draftRepository } from "../../../conversations/drafts/draftStore.ts";
import { secureUuid } from "../../../core/requests/secureUuid.ts";
import type { Typed } from "../../../frame/forms/useTyped.ts";
import { useApp } from "../../../runtime/context.ts";
import { currentUserId } from "../../../session/login.ts";
import type { NewGroup } from "./groupCreation.ts";

/** A form keeps no files on the device, so the photo lies beside those of the drafts, and the form knows where. */
export function useKeptPhoto({ typed, type, forget }: Typed<NewGroup>) {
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
      (error: unknown) => console.warn("[groups] the photo was not read", error),
    );
    return () => void (isWanted = false);
  }, [files, userId, photo, photoPlace]);

  function keep(place: string, photos: readonly File[]) {
    files
      .putFiles(userId, place, photos)
      .catch((error: unknown) => console.warn("[groups] the photo would not outlive the page", error));
  }

  return {
    choose(chosen: File) {
      const place = photoPlace ?? `form:${secureUuid()}`;
      type({ photo: chosen, photoPlace: place });
      keep(place, [chosen]);
    },
    forget() {
      forget();
      if (photoPlace) keep(photoPlace, []);
    },
  };
}

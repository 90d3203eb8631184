import { readStored } from "../../core/storage/webStorage.ts";
import { onDemand } from "../../frame/onDemand.ts";
import type { OwnProfile } from "../../records/session.ts";
import { MissingCodeError } from "../../runtime/later.ts";
import { type AppRuntime, defineResource, type Feature } from "../../runtime/runtime.ts";
import { currentLogin } from "../login.ts";
import { boundStores, HAS_FILES_KEY, type MediaStores } from "./personalMediaState.ts";

/** Each tells whether the change was saved; the reason of a failure is in the slice. */
export interface PersonalMediaHandlers {
  upload(file: File): Promise<boolean>;
  reset(): Promise<boolean>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    ringtone: PersonalMediaHandlers;
    workspaceBackground: PersonalMediaHandlers;
  }
}

const loadBinding = () => import("./storeBinding.ts");

const filesAtStart = defineResource("personalMediaAtStart", "device", hasFiles);

/** Most people keep the built-in ringtone and background, and never load the stores. */
export const personalMediaStores = onDemand("personalMedia", {
  wakesOn: ["profile.ringtone.updated", "user.workspace_background.updated"],
  when: (app) => app.resource(filesAtStart),
  load: async () => (await loadBinding()).storeBinding,
});

export const personalMediaFeature: Feature = {
  handlers: { ringtone: handlersOf("ringtone"), workspaceBackground: handlersOf("background") },
  ownProfileLoaded: takeProfile,
  async forgetUser(app, userId) {
    if (hasFiles() || app.resource(boundStores).ringtone) await (await loadBinding()).forgetPersonalMedia(app, userId);
  },
};

function hasFiles(): boolean {
  return readStored(HAS_FILES_KEY) !== null;
}

async function takeProfile(app: AppRuntime, { call_ringtone, workspace_background }: OwnProfile) {
  const login = currentLogin(app);
  if (call_ringtone?.audio || workspace_background?.image) await personalMediaStores.wake(app);
  if (!login?.isCurrent()) return;
  const { ringtone, background } = app.resource(boundStores);
  void ringtone?.accept(call_ringtone);
  void background?.accept(workspace_background);
}

function handlersOf(name: keyof MediaStores): (app: AppRuntime) => PersonalMediaHandlers {
  return (app) => {
    async function store() {
      const login = currentLogin(app);
      if (!(await personalMediaStores.wake(app))) throw new MissingCodeError("The stores of personal media");
      return login?.isCurrent() ? app.resource(boundStores)[name] : undefined;
    }
    return {
      upload: async (file) => (await (await store())?.upload(file)) ?? false,
      reset: async () => (await (await store())?.reset()) ?? false,
    };
  };
}

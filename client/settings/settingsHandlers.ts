/*
 * Joins six groups of settings handlers into one flat object, all built from the same runtime. The
 * type is the intersection of the same groups, so a new group has to be added both there and in
 * the factory.
 */
import type { AppRuntime } from "../runtime/runtime.ts";
import { createLookHandlers, type LookHandlers } from "./appearance/lookHandlers.ts";
import { type ConnectionHandlers, createConnectionHandlers } from "./connections/connectionHandlers.ts";
import { createDeviceHandlers, type DeviceHandlers } from "./devices/deviceHandlers.ts";
import { createPreferenceHandlers, type PreferenceHandlers } from "./preferences/preferenceHandlers.ts";
import { createPhotoHandlers, type PhotoHandlers } from "./profile/photoHandlers.ts";
import { createVideoHandlers, type VideoHandlers } from "./video/videoHandlers.ts";

type SettingsHandlers = PhotoHandlers &
  LookHandlers &
  PreferenceHandlers &
  VideoHandlers &
  DeviceHandlers &
  ConnectionHandlers;

/**
 * Declaration merging gives the runtime's handlers a typed settings key.
 */
declare module "../runtime/runtime.ts" {
  interface Handlers {
    settings: SettingsHandlers;
  }
}

/** Loaded together when the profile opens, so that no switch waits for its code. */
export function createSettingsHandlers(app: AppRuntime): SettingsHandlers {
  // A method name must be unique across the groups, because a later spread silently replaces an
  // earlier one.
  return {
    ...createPhotoHandlers(app),
    ...createLookHandlers(app),
    ...createPreferenceHandlers(app),
    ...createVideoHandlers(app),
    ...createDeviceHandlers(app),
    ...createConnectionHandlers(app),
  };
}

import { buildSetting } from "../../core/config/buildSettings.ts";
import { readRuntimeConfig } from "../../core/config/runtimeConfig.ts";
import { publicAppBase } from "../../core/links/appLinks.ts";

/** A configured path is meant on the server, which under the host is not where this page comes from. */
export function accountDeletionUrl(): string {
  const address =
    readRuntimeConfig().accountDeletionUrl ?? buildSetting("ACCOUNT_DELETION_URL", "/legal/account-deletion");
  return address.startsWith("/") ? publicAppBase() + address : address;
}

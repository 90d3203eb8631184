/*
 * Posts a ready FormData through apiRequest, fixing method and body while the caller chooses the
 * remaining options.
 */
import { apiRequest, type ApiRequestOptions } from "../requests/apiRequest.ts";

export function postForm<Reply>(
  path: string,
  {
    form,
    ...options
  }: { form: FormData } & Pick<ApiRequestOptions, "token" | "signal" | "timeoutMs" | "retryOnUnauthorized">,
): Promise<Reply> {
  return apiRequest(path, { ...options, method: "POST", body: form });
}

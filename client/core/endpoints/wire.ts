// What all endpoint operations share. An operation is stateless: it takes the access token, the ids of its path and
// a camelCase record, and resolves with the server's reply as it came. JSON leaves out fields that are undefined.
import { apiRequest, type ApiRequestOptions } from "../requests/apiRequest.ts";

type QueryValues = Record<string, string | number | boolean | undefined>;

export const NO_CACHE = { "Cache-Control": "no-cache" };

/** For a form with one picture, sound or list, which may be on its way for long where the line is slow. */
export const FILE_UPLOAD_TIMEOUT_MS = 120_000;

/** A path in which every inserted value is percent-encoded. */
export function route(literals: TemplateStringsArray, ...values: (string | number)[]): string {
  return String.raw({ raw: literals }, ...values.map(encodeURIComponent));
}

export function messagePath(conversationId: string, messageId: string): string {
  return route`/v1/conversations/${conversationId}/messages/${messageId}`;
}

/** "?a=1&b=", or nothing. Only undefined values are left out. */
export function query(values: QueryValues): string {
  const pairs = Object.entries(values).flatMap(([name, value]) =>
    value === undefined ? [] : `${name}=${encodeURIComponent(value)}`,
  );
  return pairs.length > 0 ? `?${pairs.join("&")}` : "";
}

/** The same in form encoding, and blank values are left out too. */
export function formQuery(values: QueryValues): string {
  const parameters = new URLSearchParams();
  for (const [name, value = ""] of Object.entries(values)) {
    if (String(value).trim()) parameters.set(name, String(value));
  }
  return parameters.size > 0 ? `?${parameters}` : "";
}

/** Undefined fields are left out; a list gives one field for each of its members. */
export function formOf(fields: Record<string, string | Blob | readonly (string | Blob)[] | undefined>): FormData {
  const form = new FormData();
  for (const [name, value = []] of Object.entries(fields)) {
    for (const member of [value].flat()) form.append(name, member);
  }
  return form;
}

export function postForm<Reply>(
  path: string,
  {
    form,
    ...options
  }: { form: FormData } & Pick<ApiRequestOptions, "token" | "signal" | "timeoutMs" | "retryOnUnauthorized">,
): Promise<Reply> {
  return apiRequest(path, { ...options, method: "POST", body: form });
}

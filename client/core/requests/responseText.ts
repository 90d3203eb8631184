const PIECE_BYTES = 16 * 1024;

/**
 * What `response.text()` gives, decoded in small pieces as they arrive. In one piece, the megabytes of a large
 * organisation's list pass through several buffers of their full size, and hold up the page many times as long.
 */
export async function responseText({ body }: Response): Promise<string> {
  if (!body) return "";
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let text = "";
  for (;;) {
    const { done, value: bytes } = await reader.read();
    if (done) return text + decoder.decode();
    for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
      text += decoder.decode(bytes.subarray(start, start + PIECE_BYTES), { stream: true });
    }
  }
}

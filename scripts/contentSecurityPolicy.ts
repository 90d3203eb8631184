import { createHash } from "node:crypto";
import type { Plugin } from "vite";

/**
 * Markup that slips into the page must not run: on the desktop a script could read the session. Pictures, media and
 * requests stay free, since the server is the user's choice and GIFs lie anywhere; so do styles, which diagrams bring.
 */
export function contentSecurityPolicy(): Plugin {
  return {
    name: "content-security-policy",
    apply: "build",
    transformIndexHtml: {
      order: "post",
      handler(source) {
        // Vite leaves inline scripts as they are, and their comments and indents would be part of every start.
        const html = source.replace(/^ +(\/\/.*\n)?/gm, "");
        const tag = `<meta http-equiv="Content-Security-Policy" content="${policyFor(html)}" />`;
        return html.replace(/<meta charset[^>]*>/, `$&\n${tag}`);
      },
    },
  };
}

function policyFor(html: string): string {
  const ownInlineScripts = Array.from(
    html.matchAll(/<script>(.*?)<\/script>/gs),
    // The parser turns every line end into "\n" before the browser takes the hash.
    ([, code = ""]) => `'sha256-${createHash("sha256").update(code.replace(/\r\n?/g, "\n")).digest("base64")}'`,
  );
  return [
    `script-src 'self' 'wasm-unsafe-eval' ${ownInlineScripts.join(" ")}`,
    // The HEIC decoder and the export of photos make their workers from blobs.
    "worker-src 'self' blob:",
    "frame-src 'self' http: https: blob:",
    "object-src 'none'",
    "base-uri 'none'",
    // A card payment is posted into a frame of its provider. Other forms are never sent.
    "form-action http: https:",
  ].join("; ");
}

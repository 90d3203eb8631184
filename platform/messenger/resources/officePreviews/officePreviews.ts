/*
 * Sets up the routes under an attachment's preview and starts the jobs that prepare new files. A
 * request first finds its attachment as the asking user may see it, then gets the copy from the
 * converter, and answers with a part of it: a page, a tile, a manifest or search results. The
 * routes and the jobs share one converter, and with it the kept copies and the queue. Whatever is
 * not there ends in the same 404.
 */
import type { SecurePreviewManifest } from "../../../../client/records/securePreview.ts";
import { Refusal, Reply } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredAttachment } from "../../organisation.ts";
import { visibleAttachment } from "../attachments/storedAttachment.ts";
import { createConverter } from "./converter.ts";
import { originalReply } from "./originals.ts";
import { previewJobs } from "./previewJobs.ts";
import { previewAddress, previewRecord } from "./previewRecord.ts";
import { searchCopy } from "./previewSearch.ts";
import { tileKey, type SafeCopy } from "./safeCopy.ts";

const PREVIEW = "/v1/attachments/:attachment/preview";
const MAX_QUERY_LENGTH = 256;
const MAX_RESULTS = 100;

/** Documents and workbooks as harmless pictures, text and cells, for whoever sees their message. */
export function officePreviews(messenger: Messenger): void {
  const { organisation, files } = messenger;
  const convert = createConverter(messenger);
  // Has to run for each request: the converter keeps copies by file and knows nothing of users.
  const asked = ({ user, param }: SignedRequest) =>
    visibleAttachment(organisation, user.id, param("attachment")).attachment;

  async function copyOf(request: SignedRequest): Promise<SafeCopy> {
    const attachment = asked(request);
    const { preview } = attachment;
    // Converts just what is recorded as ready, so a waiting, failed or blocked file gives 404
    // here. A copy that is no longer kept is made again, and the request waits for it.
    const outcome = preview?.status === "ready" ? await convert(attachment, preview.kind) : undefined;
    return found(outcome && "copy" in outcome ? outcome.copy : undefined);
  }
  // A page that is no number, negative or past the end gives undefined, and so 404.
  const pageOf = async (request: SignedRequest) => found((await copyOf(request)).pages[Number(request.param("page"))]);

  // Needs no copy, so it also answers while the file is still waiting.
  messenger.route(`GET ${PREVIEW}`, (request) => found(previewRecord(asked(request))));

  messenger.route(`GET ${PREVIEW}/manifest`, async (request) => manifestOf(asked(request), await copyOf(request)));

  for (const picture of ["image", "thumbnail"] as const) {
    messenger.route(`GET ${PREVIEW}/pages/:page/${picture}`, async (request) => {
      const headers = { "Content-Type": "image/png", "Cache-Control": "private, max-age=3600" };
      return new Reply(200, headers, (await pageOf(request))[picture]);
    });
  }

  messenger.route(`GET ${PREVIEW}/pages/:page/text`, async (request) => ({ runs: (await pageOf(request)).runs }));

  messenger.route(`GET ${PREVIEW}/sheets/:sheet/tiles`, async (request) => {
    const { tiles } = found((await copyOf(request)).sheets[Number(request.param("sheet"))]);
    // The start must be that of a tile: row 50 finds one, row 60 does not. A miss is no error but
    // an empty area, since tiles without content are not made.
    const tile = tiles.get(tileKey(Number(request.query.get("row_start")), Number(request.query.get("column_start"))));
    return tile ? new Reply(200, { "Content-Type": "application/json; charset=utf-8" }, tile) : { cells: [] };
  });

  messenger.route(`POST ${PREVIEW}/search`, async (request) => {
    const { body } = request;
    const query = body.text("query").trim();
    const cursor = body.text("cursor");
    // Checked before the copy is fetched, so that a bad query sets off no conversion. An empty
    // cursor passes and means the start of a search.
    if (!query || query.length > MAX_QUERY_LENGTH || !/^\d*$/.test(cursor)) {
      throw new Refusal(400, "invalid_search", "Такой запрос нельзя искать в документе.");
    }
    // A limit of 20.7 becomes 20 and 500 becomes 100; 0, a negative number or NaN falls back to
    // 100. Unknown scopes and directions count as document and forward.
    return searchCopy(await copyOf(request), {
      query,
      cursor,
      scope: body.text("scope") === "grid" ? "grid" : "document",
      direction: body.text("direction") === "backward" ? "backward" : "forward",
      limit: Math.min(Math.max(Math.trunc(body.number("limit")), 0) || MAX_RESULTS, MAX_RESULTS),
    });
  });

  messenger.route(`POST ${PREVIEW}/original-download`, (request) =>
    originalReply(files, asked(request), request.body.flag("warning_acknowledged")),
  );

  previewJobs(messenger, convert);
}

/**
 * Pages and sheets are addressed by their position in the copy, the same index that the routes
 * look up.
 */
function manifestOf({ id, name, preview }: StoredAttachment, copy: SafeCopy): SecurePreviewManifest {
  return {
    kind: found(preview).kind,
    displayName: name,
    capabilities: { search: true, searchNavigation: true },
    searchEndpoint: previewAddress(id, "search"),
    pages: copy.pages.map(({ width, height }, order) => ({
      id: String(order),
      order,
      width,
      height,
      imageEndpoint: previewAddress(id, `pages/${order}/image`),
      thumbnailEndpoint: previewAddress(id, `pages/${order}/thumbnail`),
      textEndpoint: previewAddress(id, `pages/${order}/text`),
    })),
    sheets: copy.sheets.map(({ outline }, index) => ({
      ...outline,
      id: String(index),
      tilesEndpoint: previewAddress(id, `sheets/${index}/tiles`),
    })),
    styles: copy.styles,
  };
}

function found<T>(part: T | undefined): T {
  if (part === undefined) throw new Refusal(404, "preview_not_found", "Предпросмотр этого файла недоступен.");
  return part;
}

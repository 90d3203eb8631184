import { plainTextOf } from "../../core/messageSelection/documentHtml.ts";

/** The editor's plain text leaves out the numbers and dashes of a list. Of a single point, only the words are wanted. */
export function copyListSigns({ clipboardData }: ClipboardEvent): void {
  const page = document.createElement("div");
  page.innerHTML = clipboardData?.getData("text/html") ?? "";
  if (page.querySelector("li + li")) clipboardData?.setData("text/plain", plainTextOf(page));
}

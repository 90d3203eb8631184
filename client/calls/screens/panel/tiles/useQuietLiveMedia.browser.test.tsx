import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { useQuietLiveMedia } from "./useQuietLiveMedia.ts";

test("a recording that plays during a call still tells its position", async () => {
  const heard: string[] = [];
  function Players() {
    useQuietLiveMedia();
    return ["live", "recording"].map((name) => <video key={name} onTimeUpdate={() => heard.push(name)} />);
  }
  const players = (await render(<Players />)).container.querySelectorAll("video");
  players.item(0).srcObject = new MediaStream();
  for (const player of players) player.dispatchEvent(new Event("timeupdate"));
  expect(heard).toEqual(["recording"]);
});

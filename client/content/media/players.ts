/** All that play a recording. A call's sound and silent pictures go on. */
export function pausePlayers(except?: HTMLMediaElement): void {
  for (const player of document.querySelectorAll<HTMLMediaElement>("audio, video")) {
    if (player !== except && !player.srcObject && !player.muted) player.pause();
  }
}

/** Only one plays at a time. What comes back is to be called when this one leaves the page. */
export function registerPlayer(player: HTMLMediaElement | null): () => void {
  player?.addEventListener("play", () => pausePlayers(player));
  return () => {
    // The keyboard's play key would still start it, with nothing there to stop it.
    player?.removeAttribute("src");
    player?.load();
  };
}

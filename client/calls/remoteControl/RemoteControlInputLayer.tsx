/*
 * Turns pointer, wheel, keyboard and composition events over a shared picture into remote inputs.
 * Nothing is sent from these events until a press on the picture or Enter engages the layer, and
 * blur, a hidden page, a lost pointer or Escape pauses it again. Mouse input goes straight to
 * `send`, while keys and text pass through one `RemoteInput` that lives as long as the layer. The
 * element is a textarea, so that the browser can compose text in it; its value is emptied once the
 * text has been read.
 */
import { type PointerEvent, useEffect, useEffectEvent, useId, useRef, useState } from "react";
import { createPortal } from "react-dom";
import type { UserInput } from "../../../shared/remoteControl/inputs.ts";
import { RemoteControlTools } from "./RemoteControlTools.tsx";
import { RemoteInput } from "./RemoteInput.ts";
import { mapPointToVideoFrame, wheelPixels } from "./remoteInputRules.ts";
import "./RemoteControlInputLayer.css";

interface RemoteControlInputLayerProps {
  /** Of the picture below. */
  frame: { width: number; height: number };
  /** The same function for as long as the layer stands. */
  send: (input: UserInput) => void;
  platform: string;
  /** For the hint and the keys that cannot be pressed here. */
  toolbarHost: HTMLElement | null;
}

/** By the number of a button, its bit in `buttons`. */
const BUTTON_BITS = [1, 4, 2];
const swallow = (event: { preventDefault(): void }) => event.preventDefault();

/** Lies over the shared screen, and takes mouse and keyboard from the click or Enter into it until the user leaves it. */
export function RemoteControlInputLayer({ frame, send, platform, toolbarHost }: RemoteControlInputLayerProps) {
  const surface = useRef<HTMLTextAreaElement>(null);
  const releaseButton = useRef<HTMLButtonElement>(null);
  const statusId = useId();
  const [engaged, setEngaged] = useState(false);
  /** Pressed with a click, and held until everything is let go. */
  const [stickyModifiers, setStickyModifiers] = useState<readonly string[]>([]);
  // Made once with the first `send`. A later function would not reach it, which is why that prop
  // must stay the same.
  const [input] = useState(() => new RemoteInput(send));
  const heldPointers = useRef(new Set<number>());
  /** Some browsers report a composed text a second time, as a change. */
  const composedText = useRef("");

  function pause() {
    // False ends the call here, so the blur caused by `letGo` moving the focus does no work a
    // second time. Chosen modifiers stay chosen; only `letGo` clears them.
    if (!input.pause()) return;
    setEngaged(false);
    composedText.current = "";
    const pointers = [...heldPointers.current];
    // Emptied before the captures are released, because losing the capture of a pointer that is
    // still listed would call `pause` again.
    heldPointers.current.clear();
    for (const pointer of pointers) surface.current?.releasePointerCapture(pointer);
    if (surface.current) surface.current.value = "";
  }

  // Runs on every button press, also when already engaged. Control has to be taken before the
  // chosen modifiers are pressed.
  function engage() {
    input.engage();
    setEngaged(true);
    input.press(stickyModifiers);
  }

  function letGo() {
    pause();
    setStickyModifiers([]);
    releaseButton.current?.focus();
  }

  function placeOf({ clientX, clientY }: { clientX: number; clientY: number }, holdInside = false) {
    const rect = surface.current?.getBoundingClientRect();
    return rect ? mapPointToVideoFrame(rect, frame.width, frame.height, clientX, clientY, holdInside) : null;
  }

  function changeButton(event: PointerEvent<HTMLTextAreaElement>) {
    const { button, buttons, pointerId } = event;
    // The two numberings differ: the right button is 2 in `button` but has bit 2 in `buttons`, and
    // the middle one is 1 with bit 4. Further buttons have no entry and are ignored.
    const bit = BUTTON_BITS[button];
    if (bit === undefined) return;
    const down = (buttons & bit) !== 0;
    // A press must hit the picture, but a release beyond it is held at the edge, or the button
    // would stay down on the other side.
    const place = placeOf(event, !down);
    if (!place || (!down && !engaged)) return;
    if (down) {
      event.preventDefault();
      // Done by hand, because the default action of the mouse press, which would move the focus,
      // is prevented.
      event.currentTarget.focus();
      heldPointers.current.add(pointerId);
      // Keeps the events of a drag coming when the pointer leaves the layer.
      event.currentTarget.setPointerCapture(pointerId);
      engage();
    }
    // Sent without looking at `engaged`, which does not change before the next render.
    send({ type: "button", ...place, button, down });
    // Capture lasts until the last button is up. The pointer is taken off the list first, so that
    // this planned loss does not pause.
    if (buttons === 0 && heldPointers.current.delete(pointerId)) event.currentTarget.releasePointerCapture(pointerId);
  }

  function move(event: PointerEvent<HTMLTextAreaElement>) {
    if (event.pointerType === "touch") return;
    // Only the first button that goes down, and the last that comes up, has an event of its own.
    if (event.button >= 0) return changeButton(event);
    // During a drag the place is held at the edge; without a button, a place on the bars gives
    // nothing.
    const place = engaged && placeOf(event, event.buttons !== 0);
    if (place) send({ type: "move", ...place });
  }

  // The listener is attached once, yet reads the current `engaged` and frame through the effect
  // event.
  const turnWheel = useEffectEvent((event: WheelEvent) => {
    if (!engaged) return;
    event.preventDefault();
    event.stopPropagation();
    const place = placeOf(event);
    if (place) send({ type: "wheel", ...place, ...wheelPixels(event) });
  });
  const pauseNow = useEffectEvent(pause);

  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    // React's own listener could not keep the page from scrolling.
    surface.current?.addEventListener("wheel", (event) => turnWheel(event), { passive: false, signal });
    window.addEventListener("blur", () => pauseNow(), { signal });
    document.addEventListener("visibilitychange", () => document.hidden && pauseNow(), { signal });
    return () => listening.abort();
  }, []);
  // Lets go of what is held when the layer disappears.
  useEffect(() => () => input.release(), [input]);

  return (
    <>
      <textarea
        ref={surface}
        className="remoteSurface"
        aria-label="Управление удалённым экраном"
        aria-describedby={statusId}
        aria-keyshortcuts="Enter"
        autoCapitalize="off"
        autoComplete="off"
        autoCorrect="off"
        spellCheck={false}
        data-engaged={engaged || undefined}
        onPointerDown={(event) => event.pointerType !== "touch" && changeButton(event)}
        onPointerMove={move}
        onPointerUp={(event) => event.pointerType !== "touch" && changeButton(event)}
        onPointerCancel={pause}
        onLostPointerCapture={({ pointerId }) => heldPointers.current.has(pointerId) && pause()}
        onMouseDown={swallow}
        onDoubleClick={(event) => event.stopPropagation()}
        onContextMenu={swallow}
        onCopy={swallow}
        onCut={swallow}
        onPaste={swallow}
        onDrop={swallow}
        onBlur={pause}
        onKeyDown={(event) => {
          // Other keys keep their usual meaning before control is taken, so Tab can still leave
          // the field.
          if (!engaged && event.key !== "Enter") return;
          event.stopPropagation();
          // The Enter that takes control is used up here and not sent on.
          if (!engaged) engage();
          else if (event.code === "Escape") letGo();
          else if (!input.keyDown(event.nativeEvent, stickyModifiers.length > 0)) return;
          // Reached only for keys that were dealt with as keys. The others keep their default
          // action, and their characters arrive through `onInput`.
          event.preventDefault();
        }}
        onKeyUp={(event) => {
          if (!engaged) return;
          event.stopPropagation();
          if (input.keyUp(event.code)) event.preventDefault();
        }}
        onCompositionEnd={({ data, currentTarget }) => {
          if (engaged) input.type(data);
          currentTarget.value = "";
          // Remembered until the timeout below, so that an input event repeating the same text
          // right after the composition is not typed twice.
          composedText.current = data;
          setTimeout(() => (composedText.current = ""));
        }}
        onInput={({ nativeEvent, currentTarget }) => {
          // Text still being composed stays in the field; `onCompositionEnd` sends the result.
          if ((nativeEvent as InputEvent).isComposing) return;
          const text = currentTarget.value;
          currentTarget.value = "";
          if (engaged && text !== composedText.current) input.type(text);
        }}
      />
      {toolbarHost &&
        createPortal(
          <RemoteControlTools
            statusId={statusId}
            engaged={engaged}
            platform={platform}
            stickyModifiers={stickyModifiers}
            releaseButton={releaseButton}
            onLetGo={letGo}
            onModifier={(code) => {
              // Lets go of the old set first; the new one goes down with the next click or Enter.
              // A modifier already chosen is removed: Alt and Control with Alt clicked leave
              // Control.
              pause();
              const others = stickyModifiers.filter((modifier) => modifier !== code);
              setStickyModifiers(others.length < stickyModifiers.length ? others : [...stickyModifiers, code]);
            }}
            onChord={(keys) => {
              input.pressTogether(keys);
              // Control must be taken anew after a chord, by a click or Enter.
              pause();
            }}
          />,
          toolbarHost,
        )}
    </>
  );
}

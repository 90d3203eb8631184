import { useEffect, useEffectEvent, useState } from "react";

type Texts<Name extends string> = Readonly<Record<Name, string>>;

interface Proposing<Name extends string> {
  title: string;
  /** What is stored or typed. Only a blank text takes a proposal. */
  own: Texts<Name>;
  enabled: boolean;
  /** Shown at once, until `propose` answers. */
  draft?(title: string): Texts<Name>;
  propose(title: string): Promise<Partial<Texts<Name>>>;
}

const TYPING_PAUSE_MS = 650;

/** Texts that follow from a title. They lie under the user's own, so no answer, however late, can replace those. */
export function useProposal<Name extends string>({ own, enabled, draft, propose, ...given }: Proposing<Name>) {
  const title = given.title.trim();
  const [proposed, setProposed] = useState<Partial<Record<Name, string>>>({});
  const [proposedFor, setProposedFor] = useState("");
  const [running, setRunning] = useState(false);
  const open = (Object.keys(own) as Name[]).filter((name) => !own[name].trim());
  const isDue = enabled && title !== "" && title !== proposedFor && !running && open.length > 0;

  const start = useEffectEvent(() => {
    function fill(texts: Partial<Texts<Name>>) {
      const filled = open.filter((name) => texts[name]?.trim()).map((name) => [name, texts[name]]);
      setProposed((held) => ({ ...held, ...Object.fromEntries(filled) }));
    }
    if (draft) fill(draft(title));
    setProposedFor(title);
    setRunning(true);
    void propose(title)
      .then(fill, (error: unknown) => console.warn("[agents] nothing was proposed", error))
      .finally(() => setRunning(false));
  });

  useEffect(() => {
    if (!isDue) return;
    const pause = setTimeout(start, TYPING_PAUSE_MS);
    return () => clearTimeout(pause);
  }, [isDue, title, open.length]);

  return {
    texts: { ...own, ...Object.fromEntries(open.map((name) => [name, proposed[name] ?? own[name]])) },
    isAwaited: (name: Name) => running && open.includes(name),
    /** To be told of every edit: a text that was emptied is proposed anew. */
    noteEdit(name: Name, text: string) {
      setProposed((held) => ({ ...held, [name]: undefined }));
      if (!text.trim()) setProposedFor("");
    },
  };
}

import type { Reaction } from "../../records/message.ts";
import { PersonRow } from "./PersonRow.tsx";

/** The content of a popover with the class `peoplePopover`. */
export function ReactionUsersList({ reaction, assetToken }: { reaction: Reaction | undefined; assetToken: string }) {
  if (!reaction?.users?.length) return <p>Нет реакций</p>;
  return (
    <>
      <h3>
        {reaction.emoji} <span>{reaction.count}</span>
      </h3>
      <ul className="scrolls" tabIndex={0} aria-label={`${reaction.emoji} ${reaction.count}`}>
        {reaction.users.map((person) => (
          <PersonRow key={person.user_id} person={person} assetToken={assetToken} />
        ))}
      </ul>
    </>
  );
}

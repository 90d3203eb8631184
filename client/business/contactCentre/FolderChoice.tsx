/*
 * Lets a form pick an existing folder, none, or one that is still to be made. The parent owns the
 * pick, an id with a title, and gets every edit back through onChange. A folder to be made is a
 * pick with a special option id whose title is being typed. It becomes a real one through
 * madeFolder, either from the button here or when the parent form calls that function during its
 * own save.
 */
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { InputRow, OptionsRow } from "../../look/administration/FormRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import type { SpaceFolder } from "../../records/folder.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { CREATE_SPACE_FOLDER_OPTION, isNewFolder, type FolderPick } from "./folderPickRules.ts";
import { makeFolder } from "./queueRequests.ts";

interface FolderChoiceProps {
  spaceId: string;
  label: string;
  emptyOption: string;
  newFolder: Readonly<Record<"label" | "placeholder" | "button" | "failure", string>>;
  folders: readonly SpaceFolder[];
  value: FolderPick;
  disabled: boolean;
  onChange(value: FolderPick): void;
  /** The new folder was made outside of a save. What is chosen beside it may have changed meanwhile. */
  onMade(value: FolderPick): void;
}

/** The picked folder, made first if it has to be. */
export async function madeFolder(token: string, spaceId: string, pick: FolderPick): Promise<FolderPick> {
  // A pick that is not marked as new comes back unchanged and without a request. A caller that
  // stores the result can therefore save again without making a second folder.
  if (!isNewFolder(pick)) return pick;
  const title = pick.title.trim();
  return { id: await makeFolder(token, spaceId, { title, visibility: "all_space_members" }), title };
}

export function FolderChoice(props: FolderChoiceProps) {
  const { spaceId, label, emptyOption, newFolder, folders, value, disabled, onChange, onMade } = props;
  const app = useApp();
  const creation = useFormRequest(newFolder.failure);
  // Also false for the empty choice and for the option that makes a folder, so the extra option
  // below has to rule out both itself.
  const isListed = folders.some(({ folder }) => folder.id === value.id);

  function createBridgeTargetFolder() {
    const login = currentLogin(app);
    // A title of spaces counts as blank, the same test that disables the button.
    if (!login || !value.title.trim()) return;
    void creation.run(async () => {
      const made = await madeFolder(login.accessToken, spaceId, value);
      // The request may outlast the login it was started with. In that case the folder has been
      // made, but the pick is not handed to a form that now belongs to another session.
      if (login.isCurrent()) onMade(made);
    });
  }

  return (
    <>
      <OptionsRow
        label={label}
        value={value.id}
        disabled={disabled || creation.saving}
        onChange={({ target }) => onChange({ id: target.value, title: "" })}
      >
        <option value="">{emptyOption}</option>
        <option value={CREATE_SPACE_FOLDER_OPTION}>Создать новую папку...</option>
        {/* One that has just been made is listed a moment later. */}
        {value.id && !isListed && !isNewFolder(value) && <option value={value.id}>{value.title}</option>}
        {folders.map(({ folder }) => (
          <option key={folder.id} value={folder.id}>
            {folder.title}
          </option>
        ))}
      </OptionsRow>
      {isNewFolder(value) && (
        <>
          <InputRow
            label={newFolder.label}
            placeholder={newFolder.placeholder}
            autoComplete="off"
            autoFocus
            error={creation.error}
            value={value.title}
            disabled={disabled}
            readOnly={creation.saving}
            onChange={({ target }) => onChange({ ...value, title: target.value })}
          />
          <div className="buttonRow buttonRow-end">
            <Button
              busy={creation.saving}
              disabled={disabled || !value.title.trim()}
              onClick={createBridgeTargetFolder}
            >
              {newFolder.button}
            </Button>
          </div>
        </>
      )}
    </>
  );
}

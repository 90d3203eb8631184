import { useEffect } from "react";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { UserSearchStatus } from "../../core/userSearch/UserSearchStatus.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { CheckGlyph, PeopleGlyph, PhoneGlyph } from "../../look/icons/glyphs.ts";
import { useOptionKeys } from "../../look/keyboard/useOptionKeys.ts";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { Card } from "../../look/surfaces/Card.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { EditPane } from "../details/EditPane.tsx";
import { VirtualRows } from "../details/VirtualRows.tsx";
import { MemberChips } from "./MemberChips.tsx";
import { memberSelection } from "./memberSelection.ts";
import { openPicker, type PickedFor } from "./openPicker.ts";
import { type CandidateSource, type MemberCandidate, whyNobodyIsLeft } from "./pickerCandidates.ts";
import { toggleGroupMemberCandidate } from "./toggleGroupMemberCandidate.ts";
import type { PickerCandidates } from "./usePickerCandidates.ts";
import "./MemberPickerPage.css";

interface MemberPickerPageProps extends PickerCandidates {
  title: string;
  subtitle: string;
  /** Who is there already, and so can't be added. */
  memberIds?: ReadonlySet<string>;
  /** Stands where the chosen people will, when they are not chosen for a group. */
  hint?: string;
  /** Offers to look people up by a list of phone numbers. */
  numbersFor: PickedFor | null;
  busy?: boolean;
  confirmLabel: string;
  allowEmptyConfirm?: boolean;
  emptyTitle: string;
  emptyDescription: string;
  onBack: () => void;
  onConfirm: () => void;
}

export const ASK_FOR_ANYBODY = "Введите имя или номер телефона участника, которого хотите добавить.";
export const ASK_FOR_SPACE_MEMBER = "Введите имя или номер телефона участника пространства.";

const SECTIONS: readonly { source: CandidateSource; title: string; description: string }[] = [
  {
    source: "space-member",
    title: "Участники пространства",
    description: "Люди, которые уже состоят в этом пространстве.",
  },
  {
    source: "space-agent",
    title: "AI агенты пространства",
    description: "Виртуальные участники и ассистенты этого пространства.",
  },
  { source: "non-space", title: "Не в пространстве", description: "Пользователи Велмо вне текущего пространства." },
];

export function MemberPickerPage(props: MemberPickerPageProps) {
  const { inSpace, rosterStatus, searchStatus, allowEmptyConfirm, numbersFor } = props;
  const app = useApp();
  useEffect(() => {
    app.slice(openPicker).set({ numbersFor });
    return () => app.slice(openPicker).set({ numbersFor: null });
  }, [app, numbersFor]);
  const selected = useSlice(memberSelection, (state) => state.selectedGroupMembers);
  const query = useSlice(memberSelection, (state) => state.memberPickerQuery);
  const candidates = props.candidates.filter(({ id }) => !props.memberIds?.has(id));
  const shown = inSpace
    ? SECTIONS.flatMap((section) => candidates.filter(({ source }) => source === section.source))
    : candidates;
  const { listId, fieldProps, optionProps } = useOptionKeys({
    query: props.busy ? "" : query,
    found: shown,
    idOf: ({ id }) => id,
    choose: (candidate) => toggleGroupMemberCandidate(app, candidate),
  });
  // Where only agents can be added, a phone number finds nobody.
  const isSearched = numbersFor && query.trim().length >= 2;
  const unsearched = { title: props.emptyTitle, text: props.emptyDescription };
  const isSettled = [rosterStatus, searchStatus].every(({ loading, error }) => !loading && !error);
  const footer = (
    <Button
      variant="primary"
      size="large"
      wide
      busy={props.busy}
      disabled={!allowEmptyConfirm && selected.length === 0}
      onClick={props.onConfirm}
    >
      {props.confirmLabel}
    </Button>
  );

  return (
    <EditPane title={props.title} subtitle={props.subtitle} backLabel="Назад" onBack={props.onBack} footer={footer}>
      <div className="detailsColumn memberPicker">
        <div className="memberPickerSearch">
          <SearchField
            label="Поиск участников"
            placeholder="Поиск участников"
            data-autofocus
            value={query}
            onChange={(typed) => app.slice(memberSelection).set({ memberPickerQuery: typed })}
            {...fieldProps}
          />
          {numbersFor && (
            <Button icon={PhoneGlyph} onClick={() => app.do.navigation.showSidePage("discovery")}>
              По номерам
            </Button>
          )}
        </div>
        {/* Whoever is picked while the others are being added would join nothing. */}
        <div className="memberPickerChosen" inert={props.busy}>
          {selected.length > 0 ? (
            <MemberChips members={selected} onRemove={(member) => toggleGroupMemberCandidate(app, member)} />
          ) : (
            <p className="detailsNote">
              {allowEmptyConfirm
                ? "Участников можно добавить сейчас или после создания группы."
                : (props.hint ?? "Отметьте участников, которых хотите добавить. Им откроется вся история.")}
            </p>
          )}
        </div>
        <Card list id={listId} aria-label="Участники" inert={props.busy}>
          {rosterStatus.loading && (
            <div className="userSearchStatus" role="status">
              <Spinner />
              Загружаем участников пространства…
            </div>
          )}
          {rosterStatus.error && (
            <RetryBanner retryLabel="Повторить загрузку" onRetry={rosterStatus.retry}>
              {rosterStatus.error}
            </RetryBanner>
          )}
          <UserSearchStatus {...searchStatus} />
          {inSpace ? (
            <Sections candidates={shown} optionProps={optionProps} />
          ) : (
            <CandidateRows label="Контакты" candidates={shown} optionProps={optionProps} />
          )}
          {candidates.length === 0 && isSettled && (
            <EmptyState icon={PeopleGlyph} {...(isSearched ? whyNobodyIsLeft(props.candidates) : unsearched)} />
          )}
        </Card>
      </div>
    </EditPane>
  );
}

interface CandidatesProps {
  candidates: readonly MemberCandidate[];
  /** Marks the one that Enter would take. */
  optionProps: (candidate: MemberCandidate) => object;
}

function Sections({ candidates, optionProps }: CandidatesProps) {
  const bySource = Map.groupBy(candidates, ({ source }) => source);
  return SECTIONS.map(({ source, title, description }) => {
    const held = bySource.get(source);
    return (
      held && (
        <div key={source} className="candidateSection">
          <h3 className="cardTitle">{title}</h3>
          <p className="detailsNote">{description}</p>
          <CandidateRows label={title} candidates={held} optionProps={optionProps} />
        </div>
      )
    );
  });
}

function CandidateRows({ label, candidates, optionProps }: CandidatesProps & { label: string }) {
  const app = useApp();
  const selected = useSlice(memberSelection, (state) => state.selectedGroupMembers);
  return (
    <VirtualRows label={label} items={candidates} keyOf={({ id }) => id}>
      {(candidate) => {
        const isPicked = selected.some(({ id }) => id === candidate.id);
        return (
          <ListRow
            {...optionProps(candidate)}
            aria-pressed={isPicked}
            start={<Avatar kind="dm" title={candidate.label} src={candidate.avatarSrc} loading="lazy" />}
            title={candidate.label}
            subtitle={candidate.subtitle}
            end={
              isPicked ? (
                <Chip variant="accent" icon={CheckGlyph}>
                  Выбран
                </Chip>
              ) : (
                <Chip>Выбрать</Chip>
              )
            }
            // The search keeps the focus for the next name.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => toggleGroupMemberCandidate(app, candidate)}
          />
        );
      }}
    </VirtualRows>
  );
}

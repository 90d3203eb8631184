/*
 * Reads an event's notes as a small form and builds what follows from them: the workflow, the
 * invitation and the record for clients. compileNotes does not refuse bad notes; it gathers errors
 * and warnings in its result, and the errors are what keeps a run from starting. Editing uses the
 * same field pattern as compiling, so both agree on which line holds a field.
 */
import type { CompiledWorkflow } from "../../../../client/records/eventRun.ts";

/** What the notes say. They are lines of "Поле: значение"; every other line goes into the invitation. */
export interface Workflow {
  title: string;
  date: string;
  place: string;
  /** Whoever agrees after these are taken waits. */
  seats?: number;
  asksForFeedback: boolean;
  remarks: string[];
  errors: string[];
  warnings: string[];
}

/**
 * "Мест" does not catch a line with "Место", because a colon must follow the name, with nothing
 * but spaces between.
 */
const FIELD = /^(название|дата|место|мест|отзывы)\s*:\s*(.*)$/i;

export function compileNotes(notes: string): Workflow {
  const lines = linesOf(notes);
  // When a field is repeated, its last line counts.
  const valueOf = (name: string) => lines.findLast((line) => fieldOf(line) === name)?.replace(FIELD, "$2") ?? "";
  const [title, date, place, seats] = [valueOf("название"), valueOf("дата"), valueOf("место"), valueOf("мест")];
  // "20" passes; "0", "05" and "20 человек" do not and give an error. An empty value gives none
  // and means no limit.
  const hasSeats = /^[1-9]\d*$/.test(seats);
  return {
    title,
    date,
    place,
    seats: hasSeats ? Number(seats) : undefined,
    asksForFeedback: /^да/i.test(valueOf("отзывы")),
    remarks: lines.filter((line) => !fieldOf(line)),
    errors: [
      !title && "Назовите мероприятие в строке «Название: …».",
      !date && "Укажите время в строке «Дата: …».",
      seats !== "" && !hasSeats && "В строке «Мест» нужно целое число больше нуля.",
    ].filter((error) => error !== false),
    warnings: place ? [] : ["Место не указано: в приглашении его не будет."],
  };
}

/** An instruction that names a field replaces that line; any other is added. */
export function editNotes(notes: string, instructions: string): string {
  const lines = notes.trimEnd().split("\n");
  for (const instruction of linesOf(instructions)) {
    const field = fieldOf(instruction);
    // The last matching line is replaced, being the one that compileNotes reads: "Мест: 10" takes
    // the place of "Мест: 20".
    const index = field ? lines.findLastIndex((line) => fieldOf(line.trim()) === field) : -1;
    // Writing at the index equal to the length adds a line.
    lines[index < 0 ? lines.length : index] = instruction;
  }
  return lines.join("\n").trimStart();
}

export function invitationText({ title, date, place, remarks }: Workflow, firstName: string): string {
  // Empty parts are dropped, so an absent place leaves no stray comma.
  const invitation = `${firstName}, приглашаем вас: **${title}**, ${[date, place].filter(Boolean).join(", ")}.`;
  return [invitation, ...remarks, "Придёте? Ответьте «да» или «нет»."].join("\n\n");
}

export function workflowRecord(workflow: Workflow): CompiledWorkflow {
  const { title, date, place, seats, asksForFeedback, errors, warnings } = workflow;
  // The type doubles as the id, as no type occurs twice in a graph.
  const node = (type: string, label: string, summary: string) => ({ id: type, type, label, summary });
  const nodes = [
    node("invite", "Приглашение", [title, date, place].filter(Boolean).join(" · ")),
    node("registration", "Сбор ответов", seats ? `Мест: ${seats}` : "Число мест не ограничено"),
    ...(seats ? [node("waitlist", "Лист ожидания", "Освободившееся место получает следующий по списку")] : []),
    node("attendance", "Отметка на входе", "По личному QR-коду"),
    ...(asksForFeedback ? [node("feedback", "Отзывы", "Спросим каждого, кто пришёл")] : []),
  ];
  const validation = { errors, warnings };
  return {
    graph: { nodes, validation, metadata: { compiler_source: "script" } },
    dsl: { dsl_version: "1", event: { title, date, place }, recipient_policy: { seats }, nodes },
    validation,
    compiler_source: "script",
    accepted: errors.length === 0,
    errors,
  };
}

function linesOf(text: string): string[] {
  // A blank line turns into an empty list, which flatMap drops.
  return text.split("\n").flatMap((line) => line.trim() || []);
}

function fieldOf(line: string): string | undefined {
  return FIELD.exec(line)?.[1]?.toLowerCase();
}

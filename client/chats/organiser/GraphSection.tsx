import { FieldError } from "../../look/controls/Field.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import type { CompiledWorkflow } from "../../records/eventRun.ts";
import { OrganiserSection } from "./OrganiserSection.tsx";

export function GraphSection({ workflow }: { workflow: CompiledWorkflow | null }) {
  const nodes = workflow?.graph.nodes ?? [];
  return (
    <OrganiserSection
      title="Граф"
      actions={workflow?.accepted ? <Chip variant="accent">проверен</Chip> : <Chip>черновик</Chip>}
    >
      {workflow?.validation?.errors?.map((error, index) => (
        <FieldError key={index}>{error}</FieldError>
      ))}
      {workflow?.validation?.warnings?.map((warning, index) => (
        <p key={index}>{warning}</p>
      ))}
      {nodes.length === 0 ? (
        <p>Workflow не собран.</p>
      ) : (
        <ol className="organiserGraph">
          {nodes.map(({ id, type, label, summary }) => (
            <li key={id}>
              <strong>{label}</strong> <code>{type}</code>
              {summary && <p>{summary}</p>}
            </li>
          ))}
        </ol>
      )}
    </OrganiserSection>
  );
}

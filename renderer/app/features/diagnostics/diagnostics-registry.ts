import { assembleDiagnosticPanel, type DiagnosticContributor, type DiagnosticPanel, type DiagnosticSection } from './diagnostics-panel.ts'

/** Tells one load of the page from the next. */
const DIAGNOSTICS_REGISTRY_INSTANCE_ID = `reg_${Math.random().toString(36).slice(2, 10)}`

const contributors: DiagnosticContributor[] = []
const listeners = new Set<() => void>()
let generation = 0

/** Adds a contributor, in the place of an earlier one with its id. */
export function registerDiagnosticsPanel(contributor: DiagnosticContributor): void {
  const index = contributors.findIndex(({ id }) => id === contributor.id)
  if (index < 0) contributors.push(contributor)
  else contributors[index] = contributor
  notifyDiagnosticsPanelListeners()
}

/** Contributors call it whenever they have something new to say. */
export function notifyDiagnosticsPanelListeners(): void {
  generation++
  for (const listener of listeners) listener()
}

export function subscribeDiagnosticsPanel(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Rises with every change. */
export function getDiagnosticsPanelGeneration(): number {
  return generation
}

/** All that is registered, after a section about the registry itself. */
export function assembleRegisteredDiagnosticsPanel(shownGeneration = generation): DiagnosticPanel {
  const panel = assembleDiagnosticPanel({
    id: 'internal-diagnostics',
    title: 'Internal diagnostics',
    generation: shownGeneration,
    contributors
  })
  return { ...panel, sections: [registryIdentitySection(shownGeneration), ...panel.sections] }
}

function registryIdentitySection(shownGeneration: number): DiagnosticSection {
  return {
    id: 'registry',
    title: 'Registry',
    rows: [
      { id: 'contributors', label: 'contributors', value: String(contributors.length) },
      { id: 'contributor_ids', label: 'contributor ids', value: contributors.map(({ id }) => id).join(',') || 'none' },
      { id: 'instance', label: 'instance', value: DIAGNOSTICS_REGISTRY_INSTANCE_ID },
      { id: 'ticks', label: 'ticks', value: String(shownGeneration) }
    ]
  }
}

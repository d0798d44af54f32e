/** Stands for every value that the main process has not told. */
export const NOT_REPORTED = 'not reported'

/** A line of the diagnostics. */
export interface DiagnosticRow {
  id: string
  label: string
  value: string
}

export interface DiagnosticSection {
  id: string
  title: string
  rows: DiagnosticRow[]
}

export interface DiagnosticPanel {
  id: string
  title: string
  /** Which state of the registry it shows. */
  generation: number
  sections: DiagnosticSection[]
}

/** A part of the page that has something to say about itself. */
export interface DiagnosticContributor {
  id: string
  collect(): DiagnosticSection[]
}

/** Puts together what all contributors say. */
export function assembleDiagnosticPanel({
  contributors,
  ...panel
}: Omit<DiagnosticPanel, 'sections'> & { contributors: readonly DiagnosticContributor[] }): DiagnosticPanel {
  assertUniqueContributorIds(contributors)
  return { ...panel, sections: contributors.flatMap((contributor) => contributor.collect()) }
}

function assertUniqueContributorIds(contributors: readonly DiagnosticContributor[]): void {
  const ids = new Set<string>()
  for (const { id } of contributors) {
    if (ids.has(id)) throw new Error(`Duplicate diagnostic contributor id "${id}"`)
    ids.add(id)
  }
}

export function formatClipboardText({ title, sections }: DiagnosticPanel): string {
  const lines = sections.flatMap((section) => ['', section.title, ...section.rows.map(({ label, value }) => `${label}: ${value}`)])
  return [title, ...lines].join('\n')
}

import type { CitedSource } from '../pipeline/inline-citation.ts'

/** The few words on a citation's chip: who said or wrote it, or where it stands. */
export function getLabel(citation: CitedSource): string {
  switch (citation.sourceEntity) {
    case 'transcript': {
      const [first, second] = wordsOf(citation.sourceText[0]?.speaker)
      return second ? `${first} ${String.fromCodePoint(second.codePointAt(0)!)}.` : (first ?? 'Transcript')
    }
    case 'email':
      return wordsOf(citation.sender?.name)[0] ?? (citation.sender?.email || 'Email')
    case 'web':
      return (citation.url && URL.canParse(citation.url) && new URL(citation.url).hostname.replace(/^www\./, '')) || 'Link'
  }
}

function wordsOf(name: string | null | undefined): string[] {
  return name?.match(/\S+/g) ?? []
}

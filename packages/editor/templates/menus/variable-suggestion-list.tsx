import type { ChoiceList } from '../popups/choice-popup.tsx'
import type { TemplateVariable } from '../tokens/variable-token.ts'

export const VariableSuggestionList: ChoiceList<TemplateVariable> = {
  className: 'editor-variable-list',
  renderItem: ({ name, description }) => (
    <>
      <code>{`{{${name}}}`}</code>
      {description && <span>{description}</span>}
    </>
  )
}

/** A slot in which a host's own menu puts its keys. The handler answers whether it took the key. */
export interface KeydownHandlerRef {
  current: ((event: KeyboardEvent) => boolean) | null
}

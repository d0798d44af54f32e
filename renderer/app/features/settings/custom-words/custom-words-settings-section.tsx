/*
 * Chooses what the custom words section shows: a loading line, an error with a retry, the editor
 * for those who may edit, or a plain list for the rest. The words and the means to save them come
 * from one hook, and the editor gets them passed straight through.
 */
import { translate } from '#packages/i18n/index.ts'
import { Button } from '#packages/ui/index.ts'
import { SettingsSection } from '../settings-layout.tsx'
import { CHIP, CustomWordsEditor, LIST_LABEL } from './custom-words-editor.tsx'
import { useOrganizationCustomWords } from './use-organization-custom-words.ts'

/** Names and terms that the transcription should know. Admins change them, everyone else reads them. */
export function CustomWordsSettingsSection() {
  return (
    <SettingsSection
      id="customWords"
      title={translate('desktop:settings.customWords.section', 'Custom words')}
      description={translate(
        'desktop:settings.customWords.description',
        'Organization vocabulary Kiroa should recognize starting with your next recording.'
      )}
    >
      <div className="flex flex-col gap-2 px-4 py-3 text-table-cell">
        <CustomWords />
      </div>
    </SettingsSection>
  )
}

function CustomWords() {
  // The rest, list, holds words, userId, save and isSaving, which are exactly the props of the
  // editor. A new field returned by the hook would end up there too.
  const { isLoading, isError, refetch, canEdit, ...list } = useOrganizationCustomWords()
  if (isLoading) return <p className="text-secondary">{translate('desktop:settings.customWords.loading', 'Loading custom words…')}</p>
  // Has to come before the list is drawn: words falls back to an empty array, so a failed first
  // read would otherwise look like an organisation without words. A later failed read does not set
  // isError, so the editor stays mounted and keeps its draft.
  if (isError) {
    return (
      <div className="flex items-center justify-between gap-4">
        <p role="alert" className="text-error">
          {translate('desktop:settings.customWords.loadError', 'Custom words could not be loaded.')}
        </p>
        <Button variant="outline" onClick={() => void refetch()}>
          {translate('desktop:settings.customWords.retry', 'Retry')}
        </Button>
      </div>
    )
  }
  if (canEdit) return <CustomWordsEditor {...list} />
  return (
    <>
      {list.words.length === 0 ? (
        <p>{translate('desktop:settings.customWords.empty', 'No custom words yet.')}</p>
      ) : (
        <ul aria-label={LIST_LABEL} className="flex flex-wrap gap-1.5">
          {list.words.map(({ word }, position) => (
            <li key={position} className={CHIP}>
              <span className="truncate px-2">{word}</span>
            </li>
          ))}
        </ul>
      )}
      <p className="text-caption text-secondary">
        {translate('desktop:settings.customWords.adminOnly', 'Only organization admins can change custom words.')}
      </p>
    </>
  )
}

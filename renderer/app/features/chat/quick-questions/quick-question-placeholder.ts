/*
 * Gives the translated hint for the quick chat's question field.
 */
import { translate } from '#packages/i18n/index.ts'

export function quickQuestionPlaceholder(): string {
  return translate('desktop:fastMeetingQAChat.composer.placeholder', 'Ask me about this meeting')
}

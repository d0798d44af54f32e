/*
 * Drafts an email from the summary of a meeting, quoting what both sides promised and which
 * questions are open. The same lists are put out twice, as text in the chat and as HTML for the
 * mail. The generator runs inside aboutMeeting, so it can count on a meeting with a transcript. A
 * quick request ends after the chat text and composes no mail.
 */
import { html } from 'hono/html'
import { capitalised, contextOf, joinNames, type Sentence } from '../language/sentences.ts'
import { plain } from '../meetings/cited-view.ts'
import { startOfMeeting } from '../meetings/start-of-meeting.ts'
import { aboutMeeting } from './meeting-answers.ts'
import { weekdayText } from './wording.ts'

/** An email to the guests with what was promised and what is still open. Nothing that was typed is in it, the title included. */
export const draftFollowUp = aboutMeeting(function* ({ meeting, summary: { questions, nextSteps }, name }, request) {
  const { reply, records, turn, isQuick, addressees, namedContacts } = request
  const invited = meeting.invitee_contact_id_list.flatMap((id) => records.of('contact').get(id) ?? [])
  const guests = addressees.length > 0 ? namedContacts.filter(({ first_name }) => addressees.includes(first_name ?? '')) : invited
  // Names from the text are greeted even if no contact matches them. The recipients come from the
  // guests alone.
  const names = addressees.length > 0 ? addressees : guests.flatMap(({ first_name }) => first_name ?? [])
  const subject = `Our call on ${weekdayText(startOfMeeting(meeting))}`
  const opening = [`Hi ${joinNames(names) || 'all'},`, 'Thank you for your time.']
  const closing = `Best regards, ${turn.user.first_name}`
  const ours = nextSteps.filter(({ isBuyer }) => !isBuyer)
  const theirs = nextSteps.filter(({ isBuyer }) => isBuyer)
  const whoOf = ({ speaker, isBuyer }: Sentence) => {
    if (isBuyer) return 'You'
    return speaker === turn.user.display_name ? 'I' : (speaker ?? 'A colleague')
  }
  const quoteOf = (said: Sentence) => `${whoOf(said)} ${said.isQuestion ? 'asked' : 'said'}: “${capitalised(said.text)}”`
  const quotesOf = (said: Sentence[]) => said.map((one) => [contextOf(one) ?? [], one].flat().map(quoteOf).join(' – '))
  // The sections appear in the order in which these keys are written, and empty ones are dropped.
  // A customer's next step that is put as a question counts as open, not as a promise.
  const lists = Object.entries({
    'What we will do': quotesOf(ours),
    'What you will do': quotesOf(theirs.filter(({ isQuestion }) => !isQuestion)),
    'Still open': quotesOf([
      ...questions.filter(({ isBuyer, reply: answer }) => isBuyer && !answer),
      ...theirs.filter(({ isQuestion }) => isQuestion)
    ])
  }).filter(([, items]) => items.length > 0)
  const finding = lists.length > 0 ? ':' : '. I heard no promise and no open question, so there is little in it.'

  const listed = lists.flatMap(([heading, items]) => [`**${heading}**`, items.map((item) => `- ${plain(item)}`)])
  yield* reply.say(`A draft based on ${name}${finding}`, `**Subject:** ${plain(subject)}`, ...opening.map(plain), ...listed, plain(closing))
  if (isQuick) return
  // The html tag escapes the values put into it, so the mail takes the raw texts, while the chat
  // version passes them through plain.
  const paragraph = (text: string) => html`<p>${text}</p> `
  const list = ([heading, items]: (typeof lists)[number]) =>
    html`${paragraph(heading)}
      <ul>
        ${items.map((item) => html`<li>${item}</li> `)}
      </ul>`
  // The cast holds as long as no value put in is a promise, since the tag would then return one
  // too. toString makes a primitive string of the result.
  const body = html`${opening.map(paragraph)}${lists.map(list)}${paragraph(closing)}` as string
  const to = guests.map(({ primary_email }) => primary_email)
  yield* reply.step('compose_email', { to, subject, email_body_html: body.toString() }, 'Draft ready')
})

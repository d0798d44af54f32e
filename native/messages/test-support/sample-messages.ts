import type { MessagesFile } from './messages-file.ts'

const HOUR_MS = 60 * 60_000

/** Who writes in the sample, by what the development backend knows of them. */
export const HANDLES = {
  /** These two are on the list "Pilot customers". */
  dana: '+12025550101',
  kofi: 'kofi.mensah@tidewell.example',
  helen: '+12025550103',
  ines: '+12025550105',
  /** These two are on the list "Trade fair, spring". */
  rob: '+12025550106',
  aisha: '+12025550107',
  /** Nobody may change his record. */
  piotr: '+12025550108',
  /** The organization has excluded him. */
  viktor: '+12025550111',
  /** Two contacts have this number. */
  switchboard: '+12025550100',
  /** No contact. */
  stranger: '+12025550199',
  /** No phone number. */
  shortCode: '72975'
}

/** The owner's messages begin with ">". */
const CONVERSATIONS: Record<keyof typeof HANDLES, string[]> = {
  dana: [
    ...Array.from({ length: 58 }, (_, day) => [
      `Pilot day ${day + 1}: ${40 + ((day * 7) % 23)} shifts planned, ${day % 4} left open.`,
      day % 4 === 0 ? '>A full rota, well done.' : '>Thanks. I will ask Jonas to look at the open ones.'
    ]).flat(),
    'The night shift in Leeds likes it. Rotterdam wants it too.',
    '>Good news! Shall I add Rotterdam to the offer?',
    'Yes please.\nTwo warehouses, 840 people.',
    '>You will have it by Thursday.'
  ],
  kofi: ['Can the planner import last year’s rota?', '>It can. Send me the spreadsheet and I will show you.', 'On its way.'],
  helen: ['>Does Tuesday at ten still suit you for the demo?', 'It does. Luis from IT will join us.'],
  ines: ['Rob has the contract now.', '>Thank you. Is anything still open?', 'Only the start date.'],
  rob: ['Could we pay by the quarter?', '>Yes, at the same price.'],
  aisha: ['>Good to meet you at the fair. When may I call?', 'Friday morning is quiet here.'],
  piotr: ['Our security questions went out by e-mail.'],
  viktor: ['Please keep this between us for now.', '>Of course.'],
  switchboard: ['Northmoor Clinics: your visitor pass is ready at reception.'],
  stranger: ['Dinner at seven?', '>I will bring dessert.'],
  shortCode: ['Your parcel arrives tomorrow.']
}

/** Fills a file with conversations that fit the contacts of the development backend. The latest is some hours old. */
export function addSampleMessages(file: MessagesFile): void {
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * HOUR_MS)
  file.inOneGo(() => {
    for (const [place, [name, lines]] of Object.entries(CONVERSATIONS).entries()) {
      for (const [index, line] of lines.entries()) {
        const linesAfter = lines.length - 1 - index
        const at = hoursAgo(3 + place * 9 + Math.floor(linesAfter / 2) * 24 + (linesAfter % 2) / 10)
        const isFromMe = line.startsWith('>')
        const isRead = name !== 'kofi' || linesAfter > 0
        file.addMessage(HANDLES[name as keyof typeof HANDLES], isFromMe ? line.slice(1) : line, { isFromMe, at, isRead })
      }
    }
    // None of these is ever listed or sent.
    file.addMessage(HANDLES.helen, 'Liked “Does Tuesday at ten still suit you for the demo?”', { isReaction: true, at: hoursAgo(21.05) })
    file.addChat('chat4711', { name: 'Five-a-side', isGroup: true })
    file.addMessage('chat4711', 'Who brings the ball?', { at: hoursAgo(5) })
    file.addChat('+12025550198', { isFiltered: true })
    file.addMessage('+12025550198', 'You have won a prize!', { at: hoursAgo(6) })
  })
}

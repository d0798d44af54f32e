/*
 * Puts small pieces of Meet's markup into the document and checks what readCall makes of them.
 */
import { expect, it, vi } from 'vitest'
import { readCall } from './read-call.ts'

function show(html: string) {
  document.body.innerHTML = html
  // Lays the reports over one another, so a test needn't say which one holds a field; silence
  // becomes {}.
  return Object.assign({}, ...(readCall() ?? [])) as object
}

/**
 * The inner tile must not count as a second participant, nor "Pin" as a name.
 */
const ana = '<div class="dkjMxf"><button>Pin</button><div class="dkjMxf kssMZb"> Ana </div></div>'

it('names who is marked, but vouches for no more than the page shows', () => {
  expect(show('<h1>Ready to join?</h1>')).toEqual({})
  expect(show(ana)).toMatchObject({ participantName: 'Ana', participantCount: 1, selfParticipantIds: [], soleRemote: null })
  expect(show(`${ana}<div class="aGWPv kssMZb">Dana (You)</div>`)).toMatchObject({
    selfSpeaking: true,
    selfParticipantIds: ['self'],
    soleRemote: null
  })
})

it('says nothing from a waiting room or a hidden tab, which may stand beside the call', () => {
  expect(show('<div class="aGWPv">Dana (You)</div>')).toEqual({})
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  expect(show(ana)).toEqual({})
})

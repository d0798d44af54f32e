/*
 * Puts small pieces of markup into the page and checks which element overlays are then drawn into.
 * The cases turn on stacking levels: the card stands at 30, so a dialog at 20 leaves it on top and
 * one at 50 does not.
 */
import { afterEach, expect, it } from 'vitest'
import { getOverlayPortalContainer } from './overlay-portal-container.ts'

afterEach(() => {
  document.body.innerHTML = ''
})

const card = (inside = '') => `<div id="card" data-floating-card-portal-container="true" style="z-index: 30">${inside}</div>`
const dialog = (state: string, level: number) => `<div role="dialog" data-state="${state}" style="z-index: ${level}"></div>`

// In the last row the dialog itself has level 0, but its wrapper has 50, and 50 is what counts
// against the card's 30.
it.each([
  ['the body without a card', '', null],
  ['an expanded card', card(), 'card'],
  ['the card, whatever is open inside it', card(dialog('open', 50)), 'card'],
  ['the card over a lower dialog', card() + dialog('open', 20), 'card'],
  ['the card when the dialog above it has closed', card() + dialog('closed', 50), 'card'],
  ['the body when a dialog stands above the card', card() + `<div style="z-index: 50">${dialog('open', 0)}</div>`, null]
])('draws overlays into %s', (_, page, id) => {
  document.body.innerHTML = page
  expect(getOverlayPortalContainer()).toBe(id ? document.getElementById(id) : document.body)
})

it('draws overlays into whatever fills the screen, since the body is hidden behind it', () => {
  const video = document.body.appendChild(document.createElement('div'))
  // Shadows the property that the document inherits. It must be configurable, or it could not be
  // deleted below.
  Object.defineProperty(document, 'fullscreenElement', { configurable: true, value: video })
  expect(getOverlayPortalContainer()).toBe(video)
  Reflect.deleteProperty(document, 'fullscreenElement')
})

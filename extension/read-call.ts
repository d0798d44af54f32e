import { MAX_BRIDGE_TEXT_LENGTH, type ExtensionReport } from '#shared/speakers/bridge-protocol.ts'
import { MEET_AX_BUILT_IN_SELECTORS, MeetSelfLatch, readMeetTiles, type MeetTileContent } from '#shared/speakers/meet-tiles.ts'

const { galleryTileRoot, selfPreviewRoot, speaking } = MEET_AX_BUILT_IN_SELECTORS
const TILE = `.${galleryTileRoot}, .${selfPreviewRoot}`
/** The tiles carry names and no ids. The app only needs one for the user, as the sign that the user's tile is known. */
const SELF_ID = 'self'

const latch = new MeetSelfLatch()

/**
 * All that the app is told of the call, if the page shows one with somebody else in it. Any other page keeps silent: its "nobody
 * speaks" would cut up the turns that the call's own page reports.
 */
export function readCall(): ExtensionReport[] | undefined {
  const smallWindow = typeof documentPictureInPicture === 'undefined' ? undefined : documentPictureInPicture.window?.document
  const page = smallWindow?.querySelector(TILE) ? smallWindow : document
  const tiles = [...page.querySelectorAll(TILE)].filter((tile) => !tile.parentElement?.closest(TILE))
  const call = readMeetTiles(tiles.map(contentOf), MEET_AX_BUILT_IN_SELECTORS, latch)
  const participantCount = call.participants.length + call.unnamedTiles
  const hasOthers = call.unnamedTiles > 0 || call.participants.some(({ isSelf }) => !isSelf)
  // A page that nobody sees is not drawn anew, and may go on marking somebody who has long finished.
  if (page.hidden || !hasOthers) return undefined

  return [
    { type: 'meeting-presence', meetingCode: /^\/([a-z-]{1,64})$/.exec(location.pathname)?.[1] ?? null, participantCount },
    { type: 'participant-count-changed', participantCount },
    // Meet doesn't give everybody a tile, so one other tile doesn't prove that only one other person is there.
    { type: 'meet-participants-changed', selfParticipantIds: call.selfConfirmed ? [SELF_ID] : [], soleRemote: null },
    {
      type: 'active-speaker-changed',
      participantId: null,
      participantName: call.participantName?.slice(0, MAX_BRIDGE_TEXT_LENGTH) ?? null,
      selfSpeaking: call.selfActive,
      layout: page === document ? 'tab' : 'pip'
    }
  ]
}

function contentOf(tile: Element): MeetTileContent {
  const buttons = [...tile.querySelectorAll('button, [role=button]')]
  return {
    texts: textsOf(tile),
    buttonLabels: buttons.map((button) => `${button.ariaLabel ?? ''} ${button.getAttribute('title') ?? ''} ${button.textContent}`),
    hasSpeakingClass: tile.matches(`.${speaking}, :has(.${speaking})`),
    selfPreview: tile.classList.contains(selfPreviewRoot)
  }
}

/** The texts that a screen reader would find: not the words behind icons, nor a button's label. */
function textsOf(element: Element): string[] {
  if (element.matches('[aria-hidden=true], [hidden], button, [role=button], script, style')) return []
  return [...element.childNodes].flatMap((node) => {
    if (node.nodeType === Node.ELEMENT_NODE) return textsOf(node as Element)
    return node.nodeType === Node.TEXT_NODE ? (node.nodeValue ?? '') : []
  })
}

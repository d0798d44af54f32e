/**
 * Describes and draws small portraits from four colours and one hair outline; the rest of the
 * figure is the same for everybody.
 */
interface Looks {
  wall: string
  skin: string
  hair: string
  shirt: string
  /**
   * Path data in the 64 by 64 space of the drawing, made to fit the fixed head.
   */
  hairShape: string
}

export const ATTENDEES: Looks[] = [
  {
    wall: '#3f4a5c',
    skin: '#e6b190',
    hair: '#3a2318',
    shirt: '#d9d4c7',
    hairShape: 'M18 52V27a14 14 0 0 1 28 0v25h-7V28q-8-1-12-6-1 5-3 6v24Z'
  },
  {
    wall: '#57503f',
    skin: '#8a5a3c',
    hair: '#1b1310',
    shirt: '#7d93b8',
    hairShape: 'M21 27q-2-14 11-14t11 14l-3-5q-8 1-16 0Z'
  },
  {
    wall: '#4a3f55',
    skin: '#f0c9a8',
    hair: '#b9743a',
    shirt: '#2f4a43',
    hairShape: 'M20 31q-4-19 12-19 15 0 12 19l-2-8q-9 1-14-5-3 5-6 6Z'
  }
]

/** Somebody in a call, as their camera shows them. */
export function Attendee({ wall, skin, hair, shirt, hairShape }: Looks) {
  // Later shapes cover earlier ones: the neck lies over the shirt, and the hair comes last, over
  // the face.
  return (
    <svg viewBox="0 0 64 64" preserveAspectRatio="xMidYMid slice" style={{ background: wall }}>
      <path fill={shirt} d="M6 64q2-18 19-19h14q17 1 19 19Z" />
      <path fill={skin} d="M26 36h12v9a6 6 0 0 1-12 0Z" />
      <ellipse fill={skin} cx="32" cy="28" rx="10" ry="12" />
      <path fill={hair} d={hairShape} />
    </svg>
  )
}

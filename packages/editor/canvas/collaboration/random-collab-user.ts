/**
 * Makes up a user from random picks, and hashes a name to one of a fixed set of picture paths, so
 * nothing need be stored to find it again.
 */
const FIRST_NAMES = ['John', 'Jane', 'Alice', 'Bob', 'Eve', 'Charlie', 'David', 'Frank', 'Grace', 'Helen']
const LAST_NAMES = ['Smith', 'Johnson', 'Williams', 'Jones', 'Brown', 'Davis', 'Miller', 'Wilson', 'Moore', 'Taylor', 'Anderson', 'Thomas']
const COLORS = ['#fb7185', '#fdba74', '#d9f99d', '#a7f3d0', '#a5f3fc', '#a5b4fc', '#f0abfc', '#fda58d', '#f2cc8f', '#9ae6b4']
const AVATAR_COUNT = 20

function randomItem(items: readonly string[]): string {
  const item = items[Math.floor(Math.random() * items.length)]
  if (item === undefined) throw new Error('Cannot get random item from empty array')
  return item
}

function randomName(): string {
  const middleNames = Math.random() > 0.85 ? [randomItem(FIRST_NAMES)] : []
  return [randomItem(FIRST_NAMES), ...middleNames, randomItem(LAST_NAMES)].join(' ')
}

/** One of the stock avatars, always the same for a name. */
export function avatarPathOf(name: string): string {
  // `| 0` wraps the sum to 32 bits at each unit, so long names stay exact; it can turn negative,
  // hence `Math.abs`.
  const hash = name.split('').reduce((sum, unit) => (31 * sum + unit.charCodeAt(0)) | 0, 0)
  // Stays below 1, so the number below runs from 1 to `AVATAR_COUNT`: "ab" hashes to 3105, a share
  // of 0.003105, and gets 01.
  const share = (Math.abs(hash) % 1_000_000) / 1_000_000
  return `/avatars/memoji_${String(1 + Math.floor(AVATAR_COUNT * share)).padStart(2, '0')}.png`
}

/** Somebody for an editor that was told of nobody. */
export function randomCollabUser() {
  return { id: crypto.randomUUID(), name: randomName(), color: randomItem(COLORS), avatar: avatarPathOf(randomName()) }
}

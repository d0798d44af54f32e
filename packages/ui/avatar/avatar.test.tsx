/*
 * Checks avatars from the pure helpers up to the rendered components: colours, names and initials,
 * lists and logo addresses. No person here has a picture, so the rendered text is the initial from
 * the fallback, and a short string such as ABC+1 describes a whole row.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { TooltipProvider } from '../tooltip/tooltip.tsx'
import { getColorIndexFromName } from './avatar-colors.ts'
import { AvatarList } from './avatar-list.tsx'
import { Avatar } from './avatar.tsx'
import { getLogoUrl, type LogoUrlOptions } from './logo-url.ts'
import { PersonAvatar } from './person-avatar.tsx'
import { buildPersonDisplayName, getAvatarInitials } from './person-name.ts'

// The stubbed logo settings must go after each test, or the case of a build without a service
// would still find a host. `cleanup` takes the rendered trees out of the document that `screen`
// searches.
afterEach(() => {
  cleanup()
  vi.unstubAllEnvs()
})

// "a" has code 97, and 97 % 6 is 1; "abc" runs through 97, 3105 and 96354, which 6 divides. A
// change to the hash or to the number of colours moves these places.
it.each([
  ['', 0],
  ['a', 1],
  ['abc', 0],
  ['ABC', 0],
  // A sum that is cut to 32 bits on the way would give 1.
  ['smgjzdz', 3]
])('gives %j the same colour as every other screen does', (name, index) => {
  expect(getColorIndexFromName(name)).toBe(index)
})

describe('a person', () => {
  it.each([
    ['Ada', 'Ben', 'Cho', 'Ada'],
    ['', 'Ben', 'Cho', 'Ben Cho'],
    [null, undefined, 'Cho', 'Cho'],
    [undefined, '  ', undefined, ''],
    [undefined, '', null, 'Unknown']
  ])('called %j, %j, %j is shown as %j', (displayName, firstName, lastName, shown) => {
    expect(buildPersonDisplayName(displayName, firstName, lastName)).toBe(shown)
  })

  // The display name comes first, then the first name, then the e-mail. `true` asks for two
  // letters, but an e-mail still gives one.
  it('has an initial as long as anything is known', () => {
    const names = { first_name: 'ben', last_name: 'cho', email: 'mail@example.com' }
    expect(getAvatarInitials({ display_name: 'ada', ...names })).toBe('A')
    expect(getAvatarInitials(names)).toBe('B')
    expect(getAvatarInitials(names, true)).toBe('BC')
    expect(getAvatarInitials({ email: 'mail@example.com' }, true)).toBe('M')
    expect(getAvatarInitials({})).toBe('')
  })

  // `PersonAvatar` settles the name first and passes "Unknown" on, hence U. `AvatarList` passes
  // null, so the e-mail supplies M.
  it('without a name goes by "Unknown" alone, and by the e-mail in company', () => {
    const person = { email: 'mail@example.com' }
    const { container } = render(<PersonAvatar person={person} />)
    expect(container.textContent).toBe('U')
    cleanup()
    expect(render(<AvatarList type="person" persons={[person]} />).container.textContent).toBe('M')
  })
})

it('gives the name of a lone picture on hover', async () => {
  render(<PersonAvatar person={{ first_name: 'Ada', last_name: 'Park' }} withTooltip />, { wrapper: TooltipProvider })
  await userEvent.hover(screen.getByText('A'))
  expect(screen.getByRole('tooltip').textContent).toBe('Ada Park')
})

it('names what it shows', () => {
  render(<Avatar display_name="Ada" isCurrentUser />)
  render(<Avatar type="company" />)
  expect(screen.getByText('Me (Ada)')).toBeTruthy()
  expect(screen.getByText('Unnamed company')).toBeTruthy()
})

it('counts the people that found no place in a list', () => {
  const persons = ['Ada', 'Ben', 'Cho', 'Dan'].map((display_name) => ({ display_name }))
  const { container, rerender } = render(<AvatarList type="person" persons={persons} />)
  expect(container.textContent).toBe('ABC+1')
  expect(screen.getByRole('img', { name: '1 more' })).toBeTruthy()
  rerender(<AvatarList type="person" persons={persons} maxAvatars={4} />)
  expect(container.textContent).toBe('ABCD')
  // Zero shows nothing at all, not +4.
  rerender(<AvatarList type="person" persons={persons} maxAvatars={0} />)
  expect(container.textContent).toBe('')
})

// A site loses its scheme but keeps its path, and a company name wins over it. A space becomes %20
// in the path but + in the query. `retina: false` is sent, since just undefined options are left
// out, and the options follow the order in `getLogoUrl`, not the caller's.
describe('the address of a logo', () => {
  it.each<[LogoUrlOptions, string]>([
    [{ website: 'https://acme.example/en' }, 'https://logos.example/acme.example/en?token=pk_1'],
    [{ website: 'acme.example', companyName: 'R&D Co' }, 'https://logos.example/name/R%26D%20Co?token=pk_1'],
    [
      { companyName: 'A', theme: 'so dark', retina: false, size: 64 },
      'https://logos.example/name/A?token=pk_1&size=64&retina=false&theme=so+dark'
    ],
    [{}, '']
  ])('for %j is %s', (options, url) => {
    vi.stubEnv('VITE_LOGO_SERVICE_HOST', 'logos.example')
    vi.stubEnv('VITE_LOGO_SERVICE_KEY', 'pk_1')
    expect(getLogoUrl(options)).toBe(url)
  })

  it('is empty in a build that names no service', () => {
    expect(getLogoUrl({ website: 'acme.example' })).toBe('')
  })
})

/*
 * Shows the avatars, avatar lists, logos and meeting icons of the kit side by side, so that their
 * variants can be compared by eye. Fixed sample data at the top feeds the specimens, each of which
 * groups one aspect: size, colour, kind, text, list. Nothing is loaded or stored, so the page
 * looks the same on every visit apart from what the components themselves do.
 */
import { CalendarDays } from 'lucide-react'
import {
  Avatar,
  AvatarList,
  Badge,
  ConferencingProviderIcon,
  KiroaLogo,
  KiroaLogoFull,
  PersonAvatar,
  type AvatarSize
} from '../../index.ts'
import { Specimen } from '../specimen.tsx'

/**
 * The type rejects a misspelt size, but it does not notice a missing one: a size added to
 * AvatarSize has to be added here by hand.
 */
const sizes: AvatarSize[] = ['xxs', 'xs', 'sm', 'md', 'lg', 'xl', 'xxl', 'xxxl']
/**
 * The entries differ in shape on purpose: a display name with or without an email, separate first
 * and last names, and an email alone. Keep one of each, since they show how a name is found. The
 * first also serves for the row of sizes.
 */
const people = [
  { display_name: 'Ada Park', email: 'ada@example.com' },
  { first_name: 'Ben', last_name: 'Okafor' },
  { display_name: 'Chloé Martin' },
  { email: 'dara@example.com' },
  { display_name: 'Emre Kaya' },
  { display_name: 'Farah Aziz' }
]
/**
 * A picture inside the code needs no request. Encoding is required because the # of a colour would
 * otherwise start the URL's fragment and cut the image short. The second circle is centred on the
 * lower edge, at 8 of 8, so only its upper half shows, as shoulders.
 */
const portrait = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><rect width="8" height="8" fill="#7aa7c7"/><circle cx="4" cy="3" r="1.6" fill="#f3d9c4"/><circle cx="4" cy="8" r="3" fill="#2f4858"/></svg>')}`

/**
 * Index keys do here, as the lists are constant and never reordered. The kinds are marked as const
 * so that they fit the type prop; the meeting services are plain strings. Avatars without a name
 * show the fallback, and the overlong name shows how text behaves in a column of at most 20rem.
 */
export default function Avatars() {
  return (
    <>
      <Specimen title="People">
        {sizes.map((size) => (
          <PersonAvatar key={size} person={people[0]!} size={size} withTooltip />
        ))}
      </Specimen>
      <Specimen title="Colours by name">
        {people.map((person, index) => (
          <PersonAvatar key={index} person={person} size="md" withTooltip />
        ))}
        <PersonAvatar person={{ display_name: 'With a picture', avatar: portrait }} size="md" withTooltip />
        <Avatar size="md" showName={false} />
      </Specimen>
      <Specimen title="Other kinds">
        {(['company', 'opportunity', 'sequence', 'system'] as const).map((type) => (
          <Avatar key={type} type={type} size="md" display_name="Northwind" showName={false} />
        ))}
        <Avatar type="company" size="md" showName={false} />
        <Avatar type="icon" icon={CalendarDays} size="md" showName={false} />
        {(['company', 'opportunity', 'sequence', 'system'] as const).map((type) => (
          <Avatar key={type} type={type} size="xl" display_name="Northwind" showName={false} />
        ))}
      </Specimen>
      <Specimen title="With a name" className="grid max-w-80 gap-3">
        <Avatar display_name="Ada Park" email="ada@example.com" />
        <Avatar display_name="Ada Park" isCurrentUser />
        <Avatar
          display_name="Ada Park"
          size="md"
          description="Head of sales at Northwind"
          nameSuffix={<Badge variant="info">Host</Badge>}
        />
        <Avatar type="company" size="md" />
        <Avatar display_name="Somebody with a name that is far too long for the place that it was given" size="md" />
      </Specimen>
      <Specimen title="Lists">
        {(['xxs', 'sm', 'md', 'lg'] as const).map((size) => (
          <AvatarList key={size} type="person" persons={people} size={size} />
        ))}
        <AvatarList
          type="company"
          companies={[{ name: 'Northwind' }, { name: 'Contoso' }, { name: 'Acme' }, { name: 'Initech' }]}
          size="md"
        />
      </Specimen>
      <Specimen title="Logo">
        <KiroaLogo className="h-24" />
        <KiroaLogo className="h-8" />
        <KiroaLogo aria-hidden viewBox="20 20 56 56" className="size-5" />
        <KiroaLogoFull />
      </Specimen>
      <Specimen title="Meeting services">
        {['gmeet', 'zoom', 'teams', 'slack', 'generic'].map((provider) => (
          <ConferencingProviderIcon key={provider} provider={provider} />
        ))}
        {['gmeet', 'zoom', 'teams', 'slack', 'generic'].map((provider) => (
          <ConferencingProviderIcon key={provider} provider={provider} className="size-8" />
        ))}
      </Specimen>
    </>
  )
}

/*
 * Draws people as avatars that show presence by an outline or by fading, and a signature by a
 * badge, with the same facts in words in the title. How much a face tells depends on the fields
 * its person carries. The row takes a list of such people, draws the first ones as faces and sums
 * up the rest in a number.
 */
import { useIntl } from 'react-intl'
import { commaText, localizeDigits } from '../../../app/texts'
import { Avatar } from '../../../ui/kit/components/Avatar'
import type { AvatarSize } from '../../../ui/kit/components/avatar-styles'
import { cx } from '../../../ui/kit/components/cx'
import { SignIcon } from '../../../ui/kit/icons'
import { type Attendee, signatureId } from './attendees'

/**
 * Name and picture are enough: somebody without a standing or signature gets a plain avatar.
 */
type Shown = Pick<Attendee, 'name' | 'avatar' | 'placeholder'> & Partial<Attendee>

/** A face that also tells whether its person came and has signed. Alone it stands without a name beside it. */
export function Face({ person, size = 'xs', isAlone }: { person: Shown; size?: AvatarSize; isAlone?: boolean }) {
  const intl = useIntl()
  const { name, avatar, placeholder, standing, hasSignedBefore } = person
  // Undefined where `hasSigned` is false or missing, which leaves out both badge and words.
  // `hasSignedBefore` alone therefore shows nothing; it only changes the colour and text of an
  // existing signature.
  const signature = signatureId(person)
  const presence = standing?.presence
  // An UNSET presence adds no words, just like a missing standing.
  const text = commaText([
    ...(presence === 'PRESENT' || presence === 'ABSENT' ? [intl.formatMessage({ id: `modals.meeting.${presence.toLowerCase()}` })] : []),
    ...(signature ? [intl.formatMessage({ id: signature })] : []),
  ])
  const title = text ? `${name} (${text})` : name
  return (
    <span className="relative inline-flex shrink-0 rounded-full" title={title} {...(isAlone && { role: 'img' })}>
      <Avatar
        src={avatar}
        name={name}
        placeholder={placeholder}
        size={size}
        className={cx(
          presence === 'PRESENT' && 'outline-2 outline-success outline-offset-1',
          // Faded all the same on a bright and on a dark page.
          presence === 'ABSENT' && 'opacity-40 grayscale',
        )}
      />
      {signature && (
        <span
          className={cx(
            'absolute -end-1 -bottom-1 flex size-4 items-center justify-center rounded-full [--icon-color:var(--color-success-contrast-text)]',
            hasSignedBefore ? 'bg-warning' : 'bg-success',
          )}
        >
          <SignIcon className="w-2.5" />
        </span>
      )}
    </span>
  )
}

/**
 * Ten people give ten faces and no number; thirteen give ten faces and "+3", in localized digits.
 */
const MOST = 10

/** A row of faces; beyond ten it counts. */
export function MeetingMemberAvatars({ people, size }: { people: readonly (Shown & { id: string })[]; size?: AvatarSize }) {
  // Without this an empty flex box would remain and could still take up a gap in the layout around
  // it.
  if (people.length === 0) return null
  return (
    <div className="flex flex-wrap items-center gap-1.5" data-testid="meeting-people">
      {people.slice(0, MOST).map((person) => (
        <Face key={person.id} person={person} isAlone {...(size && { size })} />
      ))}
      {people.length > MOST && (
        <span className="ps-0.5 text-typo-secondary text-xs" dir="ltr">
          {localizeDigits(`+${people.length - MOST}`)}
        </span>
      )}
    </div>
  )
}

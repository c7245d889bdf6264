import { useIntl } from 'react-intl'
import { isWebPage } from '../../../../app/host'
import type { UiContent } from '../../../../app/messages/content'
import type { UiMessage } from '../../../../app/messages/message'
import { openModal } from '../../../../app/modals'
import { useUser } from '../../../../app/peers/live'
import { Avatar } from '../../../kit/components/Avatar'
import { useNavigateKeepSearch } from '../../../kit/hooks/router'
import * as icons from '../../../kit/icons'
import { EmojiText } from '../../../kit/text/EmojiText'
import { useChat } from '../../chat-context'
import { fitMediaSize } from '../../media/size'
import { useAddress } from '../../media/use-address'
import { EntityLink } from '../../text/EntityLink'
import { MapPicture } from './MapPicture'

type Of<Kind extends UiContent['content']> = { content: Extract<UiContent, { content: Kind }> }

const picture = (base64: string | null) => base64 && `data:image/jpeg;base64,${base64}`

/** Nobody has more numbers than this, but a card may name any number of them. */
const MOST_LINKS = 50

/** Accounts keep their numbers without the sign that tells a phone of the country in them. */
export const callable = (phone: string): string => (/^[1-9]\d{10,}$/.test(phone) ? `+${phone}` : phone)

export function ContactMessageView({ content: { name, photo64, phones, emails } }: Of<'contact'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const links = [
    ...phones.map(callable).map((phone) => ({ href: `tel:${phone}`, text: phone, Icon: icons.PhoneIcon })),
    ...emails.map((email) => ({ href: `mailto:${email}`, text: email, Icon: icons.MailIcon })),
  ].slice(0, MOST_LINKS)
  return (
    <div className="min-w-52 py-1">
      <div className="flex items-center gap-3">
        <Avatar src={picture(photo64)} name={name} placeholder="blue" size="md" />
        <div className="min-w-0">
          <bdi className="block truncate font-medium text-sm leading-5">
            {name ? <EmojiText text={name} /> : <i>{text('message.contact.noName')}</i>}
          </bdi>
          {links.length === 0 && <i className="block text-(--quiet) text-xs leading-4">{text('message.contact.empty')}</i>}
        </div>
      </div>
      {links.length > 0 && (
        <ul className="mt-2 border-current/12 border-t pt-1">
          {links.map(({ href, text: label, Icon }) => (
            <li key={href}>
              <a href={href} className="flex items-center gap-2 py-1 text-(--link) text-sm leading-5 hover:underline">
                <Icon className="w-4.5" color="secondary" />
                <bdi dir="ltr" className="truncate">
                  <EmojiText text={label} />
                </bdi>
              </a>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

export function UserCardMessageView({ content: { uid, completeName, photo64 } }: Of<'user'>) {
  const navigate = useNavigateKeepSearch()
  // The card leads to this person, whatever its sender wrote on it.
  const user = useUser(uid)
  const name = user?.completeName ?? completeName
  return (
    <button type="button" onClick={() => navigate(`/im/u${uid}`)} className="flex min-w-48 items-center gap-3 py-1 text-start">
      <Avatar src={user ? user.avatar : picture(photo64)} name={name} placeholder={user?.placeholder ?? 'blue'} size="md" />
      <bdi className="truncate font-medium text-sm">
        <EmojiText text={name} />
      </bdi>
    </button>
  )
}

export function LocationMessageView({ content: { latitude, longitude, place, street } }: Of<'location'>) {
  const intl = useIntl()
  const name = place || street || intl.formatMessage({ id: 'contentTypes.location' })
  return (
    <a
      href={`https://www.openstreetmap.org/?mlat=${latitude}&mlon=${longitude}#map=16/${latitude}/${longitude}`}
      target="_blank"
      rel="noopener noreferrer"
      className="-mx-1.5 block w-72 max-w-[calc(100%+0.75rem)]"
    >
      <span className="block overflow-hidden rounded-xl">
        <MapPicture place={[latitude, longitude]} />
      </span>
      <span className="mt-1.5 block px-1.5">
        <bdi className="block truncate font-medium text-sm leading-5">
          <EmojiText text={name} />
        </bdi>
        <bdi dir="ltr" className="text-(--quiet) text-xs leading-4">
          {latitude.toFixed(5)}, {longitude.toFixed(5)}
        </bdi>
      </span>
    </a>
  )
}

export function StickerMessageView({ content: { fileUrl, image, isUploading, w, h } }: Of<'sticker'>) {
  const intl = useIntl()
  const { url, turn, renew } = useAddress({ fileUrl, fileReference: image, isUploading })
  const size = fitMediaSize(w || 200, h || 200, 200, 200)
  return (
    <span className="block max-w-full" style={{ width: size.width, height: size.height }}>
      {url && (
        <img
          key={turn}
          src={url}
          alt={intl.formatMessage({ id: 'contentTypes.sticker' })}
          draggable={false}
          onError={renew}
          className="size-full object-contain"
        />
      )}
    </span>
  )
}

/** Where a long post comes from: without a name its address is one, and only that of a web page leads anywhere. */
export function sourceOf({ source, sourceLink }: Of<'longpost'>['content']): { source: string | null; sourceLink: string | null } {
  const address = isWebPage(sourceLink) ? sourceLink : null
  return { source: source || address, sourceLink: address }
}

export function LongPostMessageView({ content, message }: Of<'longpost'> & { message?: UiMessage }) {
  const intl = useIntl()
  const chat = useChat()
  const { title, summary, imageMap } = content
  const { source, sourceLink } = sourceOf(content)
  const thumb = Object.values(imageMap ?? {})[0]?.fastThumbData
  return (
    <div className="min-w-52 py-1">
      {thumb && <img src={`data:image/jpeg;base64,${thumb}`} alt="" className="mb-2 max-h-52 w-full rounded-lg object-cover" />}
      <bdi className="block font-bold text-[0.9375rem] leading-6">
        <EmojiText text={title} />
      </bdi>
      {summary && (
        <bdi className="mt-0.5 line-clamp-4 block text-sm leading-5">
          <EmojiText text={summary} />
        </bdi>
      )}
      {source &&
        (sourceLink ? (
          <EntityLink
            address={sourceLink}
            words={source}
            className="mt-1 block max-w-full truncate text-(--link) text-xs leading-5 hover:underline"
          >
            <EmojiText text={source} />
          </EntityLink>
        ) : (
          <bdi className="mt-1 block truncate text-(--quiet) text-xs leading-5">
            <EmojiText text={source} />
          </bdi>
        ))}
      {message && (
        <button
          type="button"
          data-testid="show-long-post"
          onClick={() => openModal('readLongPost', { message, peer: chat.target()!.peer })}
          className="mt-2 block h-9 w-full rounded-lg bg-current/8 font-medium text-(--link) text-sm hover:bg-current/12"
        >
          {intl.formatMessage({ id: 'button.showAll' })}
        </button>
      )}
    </div>
  )
}

export function NotSupportedContent() {
  const intl = useIntl()
  return (
    <div className="flex items-center gap-2 py-0.5 text-(--quiet) text-sm leading-5">
      <icons.AboutIcon className="w-5" color="secondary" />
      {intl.formatMessage({ id: 'notSupported' })}
    </div>
  )
}

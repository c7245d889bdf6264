import { Api, type JsUser } from '../../../api'
import { answerNow } from '../../../app/account/online'
import type { UiPeer } from '../../../app/peers/peer'
import type { DialogProps } from '../../main/modals/dialog'
import { RecipientsDialog } from './RecipientsDialog'

declare module '../../../app/modals' {
  interface Modals {
    /** A contact goes as a card with its numbers and addresses, anybody else as an account. */
    shareContact: { user: JsUser; isContact: boolean }
  }
}

export default function ShareContactModal({ isOpen, onClose, user, isContact }: DialogProps<'shareContact'>) {
  return (
    <RecipientsDialog
      isOpen={isOpen}
      onClose={onClose}
      titleId={isContact ? 'modals.shareContact.title' : 'modals.shareUser.title'}
      sendId="button.share"
      testId="share-contact-modal"
      onSend={async (chosen) => {
        // An account without a picture says little; its numbers and addresses do.
        const isCard = isContact || !user.avatar
        const [shared, photo] = await Promise.all([isCard ? withNumbers(user) : user, user.avatar ? loadPhoto(user.avatar) : null])
        for (const { peer } of chosen) sendCard(peer, shared, isCard, photo)
      }}
    />
  )
}

/** Numbers and addresses come with the whole profile, which a list of people doesn't need. */
async function withNumbers(user: JsUser): Promise<JsUser> {
  if (user.phones.length > 0 || user.emails.length > 0) return user
  await answerNow(Api.loadUserFromServer(user.id))
  return Api.getUser(user.id) ?? user
}

function sendCard(to: UiPeer, { id, ownName, phones, emails }: JsUser, isCard: boolean, photo: string | null): void {
  if (!isCard) Api.sendUser(to, id, ownName, photo)
  else
    Api.sendContact(
      to,
      ownName,
      phones.map(({ number }) => number),
      emails.map(({ email }) => email),
      photo,
    )
}

/** The picture as Base64 text; without it the card still says who it is. */
async function loadPhoto(address: string): Promise<string | null> {
  try {
    const response = await fetch(address)
    if (!response.ok) throw new Error(`Status ${response.status}`)
    const picture = await response.blob()
    return await new Promise((resolve, reject) => {
      const reader = new FileReader()
      reader.onload = () => resolve(String(reader.result).split(',')[1] ?? null)
      reader.onerror = () => reject(reader.error)
      reader.readAsDataURL(picture)
    })
  } catch (error) {
    console.warn('A contact is shared without its picture', error)
    return null
  }
}

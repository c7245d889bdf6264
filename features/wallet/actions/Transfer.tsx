/*
 * Lets the person pick one recipient from contacts and recent chats, then sends money to them
 * through MoneyForm. The recipient lives here and the amount in the form, which stays incomplete
 * until somebody is picked. `pay` wraps the request to the service and hands it the rid; a
 * tracking code coming out of it becomes the receipt that onDone passes up to the dialog.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsWalletAccount } from '../../../api'
import { ContactStore } from '../../../app/account/live'
import { conversations } from '../../../app/chat/dialogs'
import { openModal } from '../../../app/modals'
import { exactName } from '../../../app/peers/people'
import { capital } from '../../../app/texts'
import { idOf, personOfContact, personOfPeer } from '../../../ui/groups/people-selection/selection'
import { Button } from '../../../ui/kit/components/Button'
import { PeerChip, type PickablePeer } from '../../../ui/kit/components/fields/PeoplePicker'
import { PersonMark } from '../../../ui/kit/components/fields/PersonMark'
import { usePay } from '../payments'
import type { Receipt } from './Done'
import { MoneyForm } from './MoneyForm'

const TEXTS = 'modals.wallet.walletActions.bodies.transfer'

/** Money for somebody one knows. */
export function Transfer({ account, onDone }: { account: JsWalletAccount; onDone: (receipt: Receipt) => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const pay = usePay({ isAsked: true })
  const [recipient, setRecipient] = useState<PickablePeer | null>(null)
  const { tenantCode, username, currencyCode } = account
  // Both lists are read at the moment of the press, so the dialog shows a snapshot and later
  // changes don't reach it.
  const choose = () => {
    const contacts = ContactStore.getState().map(personOfContact)
    // The conversations may not be there yet, which gives an empty list. Groups, deleted accounts
    // and the person's own chat are left out, as none of them can be paid from here.
    const recent = [...(conversations.getState()?.values() ?? [])]
      .filter(({ peer: { peer, isDeleted } }) => peer.type === 'user' && !isDeleted && peer.id !== Api.getUid())
      .map(({ peer }) => personOfPeer(peer))
    // Somebody can be in both lists. The search by key takes the first match, so the entry from
    // the contacts wins; a key that matches nobody clears the recipient.
    const people = [...contacts, ...recent]
    openModal('userSelection', {
      modalTitleId: `${TEXTS}.userSelectionModal.title`,
      isSingleSelect: true,
      forcedSelect: true,
      sections: [
        { id: 'contacts', tabName: text(`${TEXTS}.userSelectionModal.tabs.contacts`), users: contacts, type: 'list' },
        { id: 'recent', tabName: text(`${TEXTS}.userSelectionModal.tabs.recentChats`), users: recent, type: 'list' },
      ],
      onConfirmClick: (key) => setRecipient(people.find((person) => person.key === key) ?? null),
    })
  }
  return (
    <MoneyForm
      account={account}
      isIncomplete={!recipient}
      isLimited
      hasDescription
      submitTextId="wallet.transfer"
      send={async (amount, description) => {
        // Can't be null here, because isIncomplete holds back the submit. Everything below reads
        // the recipient of the same drawing, so the name shown and the id paid belong together
        // even if the choice changes meanwhile.
        const { key } = recipient!
        const title = exactName(idOf(recipient!))
        const trackingCode = await pay({ target: key, name: title, amount, currencyCode }, (rid) =>
          Api.transferByUser(tenantCode, username, amount, idOf(recipient!), description, currencyCode, rid),
        )
        // null is no failure: the form stays filled in and no receipt appears.
        if (trackingCode !== null)
          onDone({ textId: 'modals.wallet.trackingCode.texts.transfer', trackingCode, amount, currencyCode, description })
      }}
    >
      <p className="mb-1.5 font-medium text-sm text-typo-primary">{capital(text(`${TEXTS}.recipient`))}</p>
      <div className="mb-5 flex flex-wrap items-center gap-2">
        {recipient && (
          <>
            <PeerChip peer={recipient} onRemove={() => setRecipient(null)} />
            <PersonMark peerKey={recipient.key} isShared className="text-typo-secondary text-xs" />
          </>
        )}
        <Button variant="outlined" color="secondary" onPress={choose} data-testid="wallet-recipient">
          {text(`${TEXTS}.userSelectionModal.title`)}
        </Button>
      </div>
    </MoneyForm>
  )
}

/*
 * Shows what is known about a person and what can be done with them. The live user replaces the
 * given one as soon as it is available, and nearly everything on the page is derived from it.
 * Actions that change something first check the connection, ask where the step is a serious one,
 * and report a failure to the user. On one's own page the presence, the notifications and the
 * whole section of commands are left out.
 */
import { useIntl } from 'react-intl'
import { useLocation } from 'react-router'
import { Api, type JsUser } from '../../../api'
import { peerSearch } from '../../../app/chat/search'
import { checkOnline, tellFailure } from '../../../app/failures'
import { ask, openModal } from '../../../app/modals'
import { usePresence, useUser } from '../../../app/peers/live'
import { userPeer } from '../../../app/peers/peer'
import { localizeDigits } from '../../../app/texts'
import { readAdminData } from '../../account/settings/admin-data'
import { MessageText } from '../../conversation/text/MessageText'
import { FloatingButton } from '../../kit/components/FloatingButton'
import { getVerifiedInfo } from '../../kit/hooks/entities'
import { useNavigateKeepSearch } from '../../kit/hooks/router'
import { ChatIcon } from '../../kit/icons'
import { blockUser, unblockUser } from '../../main/actions/blocked-users'
import { endingCommands } from '../../main/sidebar/dialog-commands'
import { CommandRows, Fact, InfoHeader, NotificationsRow, Section } from './rows'

/** Who one talks to. */
export function UserInfoPanel({ user: given, onClose }: { user: JsUser; onClose: () => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Blocking or editing the contact changes the live user, and the rows below follow it; the given
  // object is only the start.
  const user = useUser(given.id) ?? given
  const peer = userPeer(user.id)
  const presence = usePresence(peer)
  const go = useNavigateKeepSearch()
  const { pathname } = useLocation()
  // One's own id is compared with that of the live user. The button in the header that opens the
  // conversation remains even then.
  const isOwn = user.id === Api.getUid()

  const openConversation = () => {
    // Within a showcase the conversation opens beside it: the path is cut at the first part that
    // looks like a peer key, together with all that follows. '/showcase/g12/u5' becomes
    // '/showcase', and with the key 'u7' the target is '/showcase/u7'. Elsewhere it is '/im/u7'.
    // The optional minus sign also admits negative ids.
    const place = pathname.includes('showcase') ? pathname.replace(/\/[ug]-?\d.*$/, '') : '/im'
    go(`${place}/${peer.key}`)
    // Ends a search within this conversation, which would otherwise still be set when it opens.
    peerSearch.clear()
    onClose()
  }
  // Works in both directions, by the state at the last render. A rejected request is reported
  // here, so the two commands that use it need no handling of their own.
  const block = () => (user.isBlocked ? unblockUser(user.id) : blockUser(user.id)).catch(tellFailure)
  // Two notes may have the same key, which is why the index is part of the React key below.
  // Without notes the section is not rendered.
  const notes = readAdminData(user.ext)
  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      <InfoHeader
        src={user.avatar}
        placeholder={user.placeholder}
        name={user.completeName}
        bigAvatar={user.bigAvatar}
        isVerified={getVerifiedInfo(user).showTick}
        line={!isOwn && localizeDigits(presence?.message ?? user.presence ?? '')}
        action={
          <FloatingButton
            aria-label={text('preferences.general.send.sendMessage')}
            onPress={openConversation}
            data-testid="info-open-conversation"
            className="size-11"
          >
            <ChatIcon />
          </FloatingButton>
        }
      />
      <Section>
        {user.phones.map(({ number }) => (
          <Fact key={number} icon="Phone" caption={text('modals.dialogInfo.user.phone')}>
            <bdi dir="ltr">+{localizeDigits(number)}</bdi>
          </Fact>
        ))}
        {user.about && (
          <Fact icon="About" caption={text('modals.dialogInfo.user.bio')}>
            <MessageText text={user.about} className="w-fit max-w-full" />
          </Fact>
        )}
        {user.nick && (
          <Fact icon="Username" caption={text('modals.dialogInfo.user.username')}>
            <bdi dir="ltr">@{user.nick}</bdi>
          </Fact>
        )}
        {!isOwn && !user.isDeleted && <NotificationsRow peer={peer} />}
      </Section>
      {notes.length > 0 && (
        <Section>
          {notes.map(({ key, value }, index) => (
            <Fact key={`${index} ${key}`} icon="Document" caption={key}>
              <bdi>{value}</bdi>
            </Fact>
          ))}
        </Section>
      )}
      {!isOwn && (
        <Section>
          <CommandRows
            commands={[
              !user.isDeleted && {
                textId: user.isContact ? 'modals.dialogInfo.user.share' : 'modals.dialogInfo.user.shareUser',
                icon: 'Share',
                testId: 'info-share',
                // Offered for strangers too, under another text; isContact tells the dialog which
                // of the two it is.
                run: () => openModal('shareContact', { user, isContact: user.isContact }),
              },
              user.isContact && {
                textId: 'modals.contactEdit.modalTitle',
                icon: 'Edit',
                testId: 'edit-contact',
                // Only for contacts, since there is no contact to edit otherwise.
                run: () => openModal('contactEdit', { user }),
              },
              user.isContact && {
                textId: 'modals.dialogInfo.user.delete',
                icon: 'Contact',
                // Each && is a gate: without a connection nobody is asked, and without consent
                // nothing is sent. The dialog closes only once the contact is removed; after a
                // failure it stays open and the failure is told.
                run: async () =>
                  checkOnline() &&
                  (await ask({ id: 'modal.confirm.user.removeContact', values: { name: user.completeName } })) &&
                  Api.removeContact(user.id).then(onClose, tellFailure),
              },
              ...endingCommands(peer, user.completeName, onClose),
              !user.isDeleted &&
                (user.isBlocked
                  ? { textId: 'modals.dialogInfo.user.unblock', icon: 'Block', run: () => checkOnline() && void block() }
                  : {
                      textId: 'modals.dialogInfo.user.block',
                      icon: 'Block',
                      isDanger: true,
                      testId: 'block-user',
                      // Blocking asks for consent, while unblocking above goes ahead as soon as
                      // the connection is there. The dialog stays open, and the row changes when
                      // the live user does.
                      run: async () =>
                        checkOnline() && (await ask({ id: 'modal.confirm.user.block', values: { name: user.completeName } })) && block(),
                    }),
            ]}
          />
        </Section>
      )}
    </div>
  )
}

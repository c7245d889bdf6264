/*
 * Builds the page about a group out of sections: header, facts, administration, what the group's
 * kind adds, and the commands for editing and leaving. The panel takes the live state of the group
 * and places these sections above the list of members, or alone where the list may not be seen.
 * What a kind adds is loaded on demand, so it sits behind a Suspense and an error boundary of its
 * own, and the rest of the page does not wait for it.
 */
import { Suspense, use } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { openModal } from '../../../app/modals'
import { isGuest } from '../../../app/peers/group'
import { useGroup, usePresence } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { localizeDigits } from '../../../app/texts'
import { type FeatureViewProps, hasScreen, loadScreen } from '../../conversation/page/feature-screen'
import { MessageText } from '../../conversation/text/MessageText'
import { ErrorBoundary } from '../../kit/components/ErrorBoundary'
import { useEntity } from '../../kit/hooks/entities'
import { EmojiText } from '../../kit/text/EmojiText'
import { endingCommands } from '../../main/sidebar/dialog-commands'
import { GroupMembersList } from '../members/GroupMembersList'
import { mayEdit, useRight } from '../right'
import { useTypeText } from '../type-text'
import { Guide } from './Guide'
import { CommandRows, Fact, InfoHeader, NotificationsRow, Section } from './rows'

/**
 * Guests and outsiders do not get the list. In a channel membership is not enough either: an
 * ordinary member, without canEditAdmins, gets false, while the same member of a plain group gets
 * true.
 */
export const seesMembers = (group: JsGroup): boolean =>
  group.isMember && !isGuest(group) && (group.type !== 'channel' || group.canEditAdmins)

/** A group of any kind: what it is, what can be settled, and who belongs to it. */
export function GroupInfoPanel({ group: given, onClose }: { group: JsGroup; onClose: () => void }) {
  // The live group wins, so that changes show while the dialog is open; the given one serves as
  // long as the live one is unknown.
  const group = useGroup(given.id) ?? given
  useRight(group.isMember, onClose, false)

  // Made once for both cases below. The list of members takes the sections as its header; without
  // the list, the plain container has to do the scrolling.
  const sections = <GroupSections group={group} onClose={onClose} />
  return seesMembers(group) ? (
    <GroupMembersList group={group} header={sections} onClose={onClose} />
  ) : (
    <div className="min-h-0 flex-1 overflow-y-auto">{sections}</div>
  )
}

function GroupSections({ group, onClose }: { group: JsGroup; onClose: () => void }) {
  const intl = useIntl()
  const typeText = useTypeText()
  const peer = groupPeer(group.id)
  // The header joins this with || and not ??, so that an empty message also falls back to the
  // presence stored in the group.
  const presence = usePresence(peer)
  // Being an admin means here that one may edit the admins. The editing row further down goes by
  // mayEdit instead, so the two can differ.
  const isAdmin = group.canEditAdmins
  // Gathered in one object because the sections and commands of a kind receive these same four
  // values.
  const feature = { peer, group, isAdmin, isGuest: isGuest(group) }
  return (
    <>
      <InfoHeader
        src={group.avatar}
        placeholder={group.placeholder}
        name={group.name}
        bigAvatar={group.bigAvatar}
        isVerified={group.isVerified}
        type={group.type}
        line={localizeDigits(presence?.message || group.presence)}
      />
      <Section>
        {group.type === 'network' && group.parentId && <NetworkParentRow gid={group.parentId} />}
        {group.shortName && (
          <Fact icon="Username" caption={intl.formatMessage({ id: 'modals.dialogInfo.group.id' })}>
            <bdi dir="ltr">@{group.shortName}</bdi>
          </Fact>
        )}
        {group.about && (
          <Fact icon="About" caption={typeText('menu.groupActions.about', group.type)}>
            <MessageText text={group.about} className="w-fit max-w-full" />
          </Fact>
        )}
        {group.isMember && <NotificationsRow peer={peer} />}
      </Section>
      {isAdmin && (
        <Section>
          <CommandRows
            commands={[
              {
                textId: 'modals.dialogInfo.group.management',
                icon: 'Settings',
                testId: 'open-dialog-management',
                // The group's id is handed on, not the object that was rendered here.
                run: () => openModal('dialogManagement', { gid: group.id }),
              },
              group.type !== 'showcase' && {
                textId: 'modals.dialogInfo.group.blockedUser',
                icon: 'BlockPerson',
                testId: 'open-blocked-users',
                // A showcase gets false in place of this command, and CommandRows drops such
                // entries.
                run: () => openModal('groupBlockedUsers', { gid: group.id }),
              },
              !['webchannel', 'exam', 'survey'].includes(group.type) && {
                textId: 'modals.dialogInfo.group.reactionSettingsButton',
                icon: 'Smiley',
                run: () => openModal('reactionsLimit', { gid: group.id }),
              },
            ]}
          />
        </Section>
      )}
      {hasScreen(group.type) && (
        <ErrorBoundary>
          <Suspense>
            <FeatureSection {...feature} />
          </Suspense>
        </ErrorBoundary>
      )}
      {group.isMember && (
        <Section>
          <CommandRows
            commands={[
              mayEdit(group) && {
                text: typeText('menu.groupActions.edit', group.type),
                icon: 'Edit',
                testId: 'open-edit-group',
                // Depends on membership and mayEdit, not on isAdmin, so it may appear where the
                // administration section is absent.
                run: () => openModal('editGroup', { gid: group.id }),
              },
              ...endingCommands(peer, group.name, onClose),
            ]}
          />
        </Section>
      )}
    </>
  )
}

/** The settings, exports and progress that belong to the group's kind. */
function FeatureSection(props: FeatureViewProps) {
  // Suspends until the screen is loaded, and a failure to load reaches the error boundary around
  // it. The promise has to be the same one on later renders, or this would suspend again. It is
  // rendered only where hasScreen holds for the type.
  const { useInfoCommands, InfoSection } = use(loadScreen(props.group.type))
  return (
    <>
      {InfoSection && (
        <Section>
          <InfoSection {...props} />
        </Section>
      )}
      {useInfoCommands && <FeatureCommands {...props} useCommands={useInfoCommands} />}
    </>
  )
}

/**
 * A component of its own because useCommands is a hook: it is mounted only when the screen has
 * such a hook, so within it the call happens on every render.
 */
function FeatureCommands({
  useCommands,
  ...props
}: FeatureViewProps & { useCommands: NonNullable<Awaited<ReturnType<typeof loadScreen>>['useInfoCommands']> }) {
  const { isAdmin, group } = props
  // Built before the early return, so that the hook in it is called whether or not a guide is
  // shown.
  const section = (
    <Section>
      <CommandRows commands={useCommands(props)} />
    </Section>
  )
  // Only forms and projects have a guide to their settings.
  if (!isAdmin || (group.type !== 'form' && group.type !== 'project')) return section
  // For a form the place is 'formInfoModal' and the step 'form.settings', from which Guide makes
  // the text ids 'tour.form.settings.type' and 'tour.form.settings.desc'. The place is also the
  // key under which the guide is remembered as seen.
  return (
    <Guide place={`${group.type}InfoModal`} step={`${group.type}.settings`}>
      {section}
    </Guide>
  )
}

/** The network or organisation around a network. */
function NetworkParentRow({ gid }: { gid: number }) {
  const intl = useIntl()
  // Until the parent is known there is no data, and the row is left out.
  const { data } = useEntity(gid, 'group')
  return (
    data && (
      <Fact icon="Network" caption={intl.formatMessage({ id: `groupTypes.${data.type}.name` })}>
        <EmojiText text={data.name} />
      </Fact>
    )
  )
}

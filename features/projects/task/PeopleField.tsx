import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup, type JsGroupMember, type MembersCursor } from '../../../api'
import { userPeer } from '../../../app/peers/peer'
import { Button } from '../../../ui/kit/components/Button'
import { FieldFrame, type FieldProps, useField } from '../../../ui/kit/components/fields/field'
import { PeerChip, PeoplePicker, type PickablePeer } from '../../../ui/kit/components/fields/PeoplePicker'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { useUsers } from '../../../ui/kit/hooks/entities'
import { AddPersonIcon } from '../../../ui/kit/icons'
import { fuzzyFilter } from '../../../ui/kit/text/search'

const PAGE = 40

const toPeer = ({ peerInfo }: JsGroupMember): PickablePeer => ({
  key: userPeer(peerInfo.peer.id).key,
  title: peerInfo.title,
  avatar: peerInfo.avatar,
  placeholder: peerInfo.placeholder,
})

/** Members of the group: large groups are asked page by page. */
async function loadMembers(group: JsGroup, search: string, cursor: unknown) {
  const wanted = search.trim()
  if (!group.asyncMembers) {
    const found = wanted ? fuzzyFilter(wanted, group.members, ({ peerInfo }) => [peerInfo.title, peerInfo.userName]) : group.members
    return { peers: found.map(toPeer), next: null }
  }
  const { members, next } = await Api.loadMembers(group.id, PAGE, cursor as MembersCursor | null, wanted || null, [])
  return { peers: members.map(toPeer), next }
}

/** People who have a part in a task. Whoever has left the group since stays chosen. */
export function PeopleField({ group, ...props }: FieldProps<readonly number[]> & { group: JsGroup }) {
  const intl = useIntl()
  const { frame } = useField(props)
  const [isOpen, setOpen] = useState(false)
  const { value, onChange, disabled } = props
  const people = useUsers({ ids: value })
  const chosen: PickablePeer[] = value.map((uid) => {
    const user = people.find(({ id }) => id === uid)
    return {
      key: userPeer(uid).key,
      title: user?.completeName ?? '…',
      avatar: user?.avatar ?? null,
      placeholder: user?.placeholder ?? null,
    }
  })
  const idOf = ({ key }: PickablePeer) => Number(key.slice(1))
  return (
    <FieldFrame {...frame}>
      <div className="flex min-h-11 flex-wrap items-center gap-1.5">
        {chosen.map((peer) => (
          <PeerChip
            key={peer.key}
            peer={peer}
            {...(!disabled && { onRemove: () => onChange(value.filter((uid) => uid !== idOf(peer))) })}
          />
        ))}
        {!disabled && (
          <IconButton
            size="small"
            color="primary"
            aria-label={`${intl.formatMessage({ id: 'button.add' })}: ${frame.name}`}
            data-testid={props.testId}
            onPress={() => setOpen(true)}
          >
            <AddPersonIcon />
          </IconButton>
        )}
        {!disabled && value.length === 0 && (
          <Button size="small" onPress={() => onChange([Api.getUid()])}>
            <span className="block first-letter:uppercase">{intl.formatMessage({ id: 'button.assignMyself' })}</span>
          </Button>
        )}
        {disabled && value.length === 0 && <span className="text-typo-secondary">—</span>}
      </div>
      {isOpen && (
        <ModalFrame
          title={frame.name}
          width="xs"
          fullScreenBelow="sm"
          height="min(620px, 92vh)"
          isBare
          onClose={() => setOpen(false)}
          foot={
            <Button variant="contained" data-testid="people-done" onPress={() => setOpen(false)}>
              {intl.formatMessage({ id: 'button.done' })}
            </Button>
          }
        >
          <div className="flex min-h-0 flex-1 flex-col px-6 pt-3">
            <PeoplePicker
              value={chosen}
              onChange={(peers) => onChange(peers.map(idOf))}
              load={(search, cursor) => loadMembers(group, search, cursor)}
              autoFocus
            />
          </div>
        </ModalFrame>
      )}
    </FieldFrame>
  )
}

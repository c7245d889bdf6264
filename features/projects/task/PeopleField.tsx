/*
 * Draws the chosen people as chips, with a button that opens a picker over the group's members.
 * The chosen ids belong to the caller: removing a chip, assigning oneself and picking members each
 * go through onChange with a whole new list. Whether the picker is open is the one state kept
 * here, and closing it neither confirms nor undoes anything.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { userPeer } from '../../../app/peers/peer'
import { capital } from '../../../app/texts'
import { MembersPicker } from '../../../ui/elements/MembersPicker'
import { Button } from '../../../ui/kit/components/Button'
import { FieldFrame, type FieldProps, useField } from '../../../ui/kit/components/fields/field'
import { PeerChip } from '../../../ui/kit/components/fields/PeoplePicker'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { LongList } from '../../../ui/kit/components/LongList'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { useUsers } from '../../../ui/kit/hooks/entities'
import { AddPersonIcon } from '../../../ui/kit/icons'

/**
 * Goes by the ids and not by the loaded people, so the order is kept and an id whose person isn't
 * found still gets a chip, titled '…'.
 */
function Chips({ ids, onRemove }: { ids: readonly number[]; onRemove?: (uid: number) => void }) {
  const people = useUsers({ ids })
  return ids.map((uid) => {
    const { completeName = '…', avatar, placeholder } = people.find(({ id }) => id === uid) ?? {}
    // The peer key comes from the uid and not from the loaded person, so it stays the same before
    // and after loading.
    return (
      <PeerChip
        key={uid}
        peer={{ key: userPeer(uid).key, title: completeName, avatar, placeholder }}
        {...(onRemove && { onRemove: () => onRemove(uid) })}
      />
    )
  })
}

/** The people of a task. Those who have left the group stay chosen. */
export function PeopleField({ group, ...props }: FieldProps<readonly number[]> & { group: JsGroup }) {
  const intl = useIntl()
  const { frame } = useField(props)
  // Picks reach onChange while the picker is still open, so Done has nothing to hand over and just
  // closes it.
  const [isOpen, setOpen] = useState(false)
  // Removal filters this full value, not the part that LongList passes to Chips: taking 7 from [4,
  // 7, 9] gives [4, 9], even if 9 wasn't drawn.
  const { value, onChange, disabled } = props
  // An empty list offers to assign oneself while it can be edited, and shows a dash when it can't.
  return (
    <FieldFrame {...frame}>
      <div className="flex min-h-11 flex-wrap items-center gap-1.5">
        <LongList items={value}>
          {(shown) => <Chips ids={shown} {...(!disabled && { onRemove: (uid) => onChange(value.filter((other) => other !== uid)) })} />}
        </LongList>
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
            {intl.formatMessage({ id: 'button.assignMyself' })}
          </Button>
        )}
        {disabled && value.length === 0 && <span className="text-typo-secondary">—</span>}
      </div>
      {isOpen && (
        <ModalFrame
          title={capital(frame.name)}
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
            <MembersPicker group={group} value={value} onChange={onChange} autoFocus />
          </div>
        </ModalFrame>
      )}
    </FieldFrame>
  )
}

/*
 * Settles which emoji may answer a group's messages, kept in the group's settings as one text.
 * REACTIONS turns that text into a limit with a list of emoji, and back again. The modal reads the
 * text from the live group, gives the result to useChanges as the starting point and edits the
 * draft it gets back. Submitting sends the differences through amendSetting; when that fails the
 * modal stays open and shows the error.
 */
import { useMemo } from 'react'
import { useIntl } from 'react-intl'
import { type Field, ids, members } from '../../../app/features/fields'
import { amendSetting, type Whole } from '../../../app/features/settings'
import { setting } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { formatText } from '../../../app/texts'
import { useChanges } from '../../elements/use-changes'
import { cx } from '../../kit/components/cx'
import { Failure } from '../../kit/components/Failure'
import { RadioField } from '../../kit/components/fields/choices'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { ReactionPicture } from '../../kit/emoji/reactions/ReactionPicture'
import { allowedReactions, listedReactions } from '../../kit/emoji/reactions/reactions'
import { useRequest } from '../../kit/hooks/request'
import type { DialogProps } from '../../main/modals/dialog'
import { useRight } from '../right'

const TEXTS = 'modals.dialogInfo.group.reactionSettings.'

/**
 * Worked out once, when the module loads. It is both the base of the grid and the selection used
 * when a stored list can't be read.
 */
const NATIVES = allowedReactions().map(({ native }) => native)

type Limit = 'ALL' | 'SOME' | 'NONE'
const LIMITS = { ALL: `${TEXTS}selectAllReactions`, SOME: `${TEXTS}selectSomeReactions`, NONE: `${TEXTS}selectNoneReactions` }

interface Reactions {
  limit: Limit
  /**
   * Reading fills it only for SOME. In the draft it outlives a switch to ALL or NONE, so going
   * back to SOME brings the same selection back.
   */
  chosen: readonly string[]
}

const REACTIONS: Whole<Reactions> = {
  key: 'meta-reaction',
  field: members({ chosen: ids }) as unknown as Field<Reactions>,
  // A missing setting counts as ALL. Whatever is neither ALL nor NONE is taken for a list, so
  // '["👍"]' gives SOME with what listedReactions finds in it, or with all of NATIVES where that
  // yields null or undefined.
  read(stored) {
    const limit = !stored || stored === 'ALL' ? 'ALL' : stored === 'NONE' ? 'NONE' : 'SOME'
    return { limit, chosen: limit === 'SOME' ? (listedReactions(stored) ?? NATIVES) : [] }
  },
  // ALL and NONE are stored as bare words, a selection as a JSON array. SOME with nothing chosen
  // is written as NONE, so it also reads back as NONE.
  write: ({ limit, chosen }) => (limit !== 'SOME' ? limit : chosen.length > 0 ? JSON.stringify(chosen) : 'NONE'),
  said: { limit: (limit: Limit) => formatText(LIMITS[limit]) },
}

/** With which emoji messages of a group can be answered. */
export default function ReactionsLimitModal({ isOpen, onClose, gid }: DialogProps<'reactionsLimit'>) {
  const intl = useIntl()
  const group = useGroup(gid)
  useRight(Boolean(group?.isMember && group.canEditAdmins), onClose)
  const text = setting(group, REACTIONS.key)
  // `read` builds a new object each time. The memo keeps the one that useChanges receives the same
  // until the stored text changes.
  const stored = useMemo(() => REACTIONS.read(text), [text])
  const { value, change, changes, hasChanges } = useChanges(stored, REACTIONS)
  const { limit, chosen } = value
  const { isBusy, error, run } = useRequest('The reactions were not limited', async () => {
    // Closing waits for this call: if it throws, onClose isn't reached.
    await amendSetting(gid, REACTIONS, changes)
    onClose()
  })
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width="xs"
      fullScreenBelow="sm"
      titleFormattedMessageId="modals.dialogInfo.group.reactionSettingsButton"
      onSubmit={() => void run()}
      submitTextId="button.save"
      isSubmitDisabled={!hasChanges}
      isBusy={isBusy}
      testId="reactions-limit-modal"
    >
      <RadioField<Limit>
        value={limit}
        onChange={(next) => change({ ...value, limit: next ?? 'ALL' })}
        options={(['ALL', 'SOME', 'NONE'] as const).map((id) => ({ id, label: intl.formatMessage({ id: LIMITS[id] }) }))}
        testId="reactions-limit"
      />
      {limit === 'SOME' && (
        <div className="grid grid-cols-[repeat(auto-fill,minmax(2.75rem,1fr))] gap-1.5">
          {[...new Set([...NATIVES, ...stored.chosen])].map((native) => {
            // The tiles come from NATIVES together with the stored selection, without duplicates.
            // A stored emoji that NATIVES lacks can thus be switched off, and since `stored` is
            // used and not the draft, its tile stays to be switched on again.
            const isOn = chosen.includes(native)
            return (
              <button
                key={native}
                type="button"
                aria-pressed={isOn}
                aria-label={native}
                onClick={() => change({ limit, chosen: isOn ? chosen.filter((one) => one !== native) : [...chosen, native] })}
                className={cx(
                  'flex aspect-square items-center justify-center rounded-xl text-2xl [--emoji-height:1.75rem] [--emoji-width:1.75rem] transition-[background-color,opacity]',
                  isOn
                    ? 'bg-[color-mix(in_oklab,var(--color-primary)_18%,transparent)] shadow-[inset_0_0_0_1.5px_var(--color-primary)]'
                    : 'opacity-55 hover:bg-background-backgroundLight hover:opacity-100',
                )}
              >
                <ReactionPicture native={native} />
              </button>
            )
          })}
        </div>
      )}
      <Failure error={error} className="pt-3" />
    </ModalFrame>
  )
}

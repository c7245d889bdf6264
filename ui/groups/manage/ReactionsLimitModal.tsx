import { useState } from 'react'
import { useIntl } from 'react-intl'
import { changeSetting, setting } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { cx } from '../../kit/components/cx'
import { Failure } from '../../kit/components/Failure'
import { RadioField } from '../../kit/components/fields/choices'
import { useKept } from '../../kit/components/fields/draft'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { ReactionPicture } from '../../kit/emoji/reactions/ReactionPicture'
import { allowedReactions, listedReactions } from '../../kit/emoji/reactions/reactions'
import { useRequest } from '../../kit/hooks/request'
import type { DialogProps } from '../../main/modals/dialog'
import { useRight } from '../right'

const KEY = 'meta-reaction'
const TEXTS = 'modals.dialogInfo.group.reactionSettings.'

const NATIVES = allowedReactions().map(({ native }) => native)

type Limit = 'ALL' | 'SOME' | 'NONE'

/** With which emoji messages of a group can be answered. */
export default function ReactionsLimitModal({ isOpen, onClose, gid }: DialogProps<'reactionsLimit'>) {
  const intl = useIntl()
  const group = useGroup(gid)
  useRight(Boolean(group?.isMember && group.canEditAdmins), onClose)
  const stored = setting(group, KEY)
  const [first] = useState(() => {
    const limit: Limit = !stored || stored === 'ALL' ? 'ALL' : stored === 'NONE' ? 'NONE' : 'SOME'
    return { limit, chosen: limit === 'SOME' ? (listedReactions(stored) ?? NATIVES) : [] }
  })
  const [limit, setLimit] = useKept('limit', first.limit)
  const [chosen, setChosen] = useKept<readonly string[]>('chosen', first.chosen)
  const { isBusy, error, run } = useRequest('The reactions were not limited', async () => {
    await changeSetting(gid, KEY, limit !== 'SOME' ? limit : chosen.length > 0 ? JSON.stringify(chosen) : 'NONE')
    onClose()
  })
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={limit !== first.limit || chosen !== first.chosen}
      width="xs"
      fullScreenBelow="sm"
      titleFormattedMessageId="modals.dialogInfo.group.reactionSettingsButton"
      onSubmit={() => void run()}
      submitTextId="button.save"
      isBusy={isBusy}
      testId="reactions-limit-modal"
    >
      <RadioField<Limit>
        value={limit}
        onChange={(next) => setLimit(next ?? 'ALL')}
        options={[
          { id: 'ALL', label: intl.formatMessage({ id: `${TEXTS}selectAllReactions` }) },
          { id: 'SOME', label: intl.formatMessage({ id: `${TEXTS}selectSomeReactions` }) },
          { id: 'NONE', label: intl.formatMessage({ id: `${TEXTS}selectNoneReactions` }) },
        ]}
        testId="reactions-limit"
      />
      {limit === 'SOME' && (
        <div className="grid grid-cols-[repeat(auto-fill,minmax(2.75rem,1fr))] gap-1.5">
          {[...new Set([...NATIVES, ...first.chosen])].map((native) => {
            const isOn = chosen.includes(native)
            return (
              <button
                key={native}
                type="button"
                aria-pressed={isOn}
                aria-label={native}
                onClick={() => setChosen(isOn ? chosen.filter((one) => one !== native) : [...chosen, native])}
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

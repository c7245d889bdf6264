/*
 * Shows a project's progress as a line and a percentage, with the basis of the count beside the
 * title. Admins also get a menu to switch that basis. There is no local state: a choice is written
 * to the group's setting, and the display changes once the group carries the new value. Until the
 * tasks are there and up to date, a placeholder stands for the number.
 */
import { useIntl } from 'react-intl'
import { useFeatureState } from '../../../app/features/group-items'
import { useUpToDate } from '../../../app/history/up-to-date'
import { changeSetting, setting } from '../../../app/peers/group'
import { groupPeer } from '../../../app/peers/peer'
import { capital, percentText } from '../../../app/texts'
import type { FeatureViewProps } from '../../../ui/conversation/page/feature-screen'
import { ProgressLine } from '../../../ui/kit/components/EmptyScreen'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { MoreVerticalIcon } from '../../../ui/kit/icons'
import { useKitTexts } from '../../../ui/kit/texts'
import { openMenu } from '../../../ui/main/menus/menu'
import { type ProjectState, projectProgress } from '../model'
import { attempt } from '../writes'

const KEY = 'meta-project-progress-setting'
/**
 * The value written for the second choice. Reading does not compare with it: whatever differs from
 * "default" counts as by confirmed tasks.
 */
const BY_CONFIRMED = 'projectProgressByConfirmedTask'

/** How far the project has come, and by which tasks that is counted. */
export function ProjectProgressSetting({ group, isAdmin }: FeatureViewProps) {
  const intl = useIntl()
  const text = useKitTexts()
  // Without this check, tasks that are still being caught up with would give a number that soon
  // jumps.
  const isLoading = useUpToDate(groupPeer(group.id)) === 'loading'
  // Those that this person may not read count, too: the service says how far they are. The project has one progress for everybody.
  const tasks = useFeatureState<ProjectState>(group)?.tasks
  const isByConfirmed = setting(group, KEY, 'default') !== 'default'
  // Null means not known yet and is kept apart from 0: both draw an empty line, but null is
  // written "…" and 0 as a percentage. The group goes along with the tasks, so the count does not
  // depend on `isByConfirmed` from here.
  const value = isLoading || !tasks ? null : projectProgress(tasks, group)
  // Choosing finished tasks writes null, not the word "default"; that word is merely the fallback
  // used when reading.
  const menu = [
    { textId: 'menu.projectProgress.baseOnFinishedTasks', isOn: !isByConfirmed, run: () => attempt(changeSetting(group.id, KEY, null)) },
    {
      textId: 'menu.projectProgress.baseOnConfirmedTasks',
      isOn: isByConfirmed,
      // Not awaited: the menu entry starts the write through `attempt` and leaves the rest to it.
      run: () => attempt(changeSetting(group.id, KEY, BY_CONFIRMED)),
    },
  ]
  return (
    <div className="flex items-center gap-2 py-2 ps-3 pe-2">
      <div className="min-w-0 flex-1">
        <p className="flex items-baseline gap-2 text-sm text-typo-primary">
          <span>{intl.formatMessage({ id: 'modals.dialogInfo.group.project.projectProgress.title' })}</span>
          <span className="truncate text-typo-secondary text-xs">
            {capital(intl.formatMessage({ id: `menu.projectProgress.baseOn${isByConfirmed ? 'Confirmed' : 'Finished'}Tasks` }))}
          </span>
        </p>
        <div className="mt-2 flex items-center gap-3" data-testid="projectProgress-progressBar">
          <ProgressLine value={value ?? 0} className="flex-1" />
          <span className="text-typo-secondary text-xs tabular-nums">{value === null ? '…' : percentText(value)}</span>
        </div>
      </div>
      {isAdmin && (
        <IconButton
          size="small"
          color="secondary"
          aria-label={text('more')}
          aria-haspopup="menu"
          data-testid="projectProgress-menuButton"
          onPress={(event) => openMenu(event.target, menu)}
        >
          <MoreVerticalIcon />
        </IconButton>
      )}
    </div>
  )
}

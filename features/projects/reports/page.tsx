/*
 * Shows the report of a project: two accordions, by person and by tag, beside an overview of the
 * whole. All three get the same tasks and the same time, so their figures agree with each other.
 * The page only prepares the owners and says how a task belongs to one; the grouping and counting
 * happen in the accordions.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { personName } from '../../../app/peers/people'
import { useNow } from '../../../app/state'
import { capital } from '../../../app/texts'
import type { FeatureViewProps } from '../../../ui/conversation/page/feature-screen'
import { PersonName } from '../../../ui/elements/Person'
import { ChipLabel } from '../../../ui/kit/components/ChipLabel'
import { Typography } from '../../../ui/kit/components/Typography'
import { MembersIcon, TagIcon } from '../../../ui/kit/icons'
import { PersonAvatar } from '../board/Person'
import { type CompiledTask, normalizeColor } from '../model'
import { useProject } from '../use-project'
import { Overview } from './Overview'
import { ReportAccordion } from './ReportAccordion'

/**
 * One shared array, so that tasks stays the same object from render to render while there is no
 * project.
 */
const NO_TASKS: readonly CompiledTask[] = []

/** How the project stands: as a whole, by person and by tag. Archived tasks count too. */
export default function ProjectReports({ group }: FeatureViewProps) {
  const intl = useIntl()
  const now = useNow(60_000)
  const project = useProject(group)
  // One flag serves both accordions: the tags are open exactly when the people are not. Closing
  // one therefore opens the other, and both can use the same toggle.
  const [isByPerson, setByPerson] = useState(true)
  // Without a project the page still renders. The members are then owners without tasks, which the
  // accordion leaves out, so it shows its empty text.
  const tasks = project?.tasks ?? NO_TASKS
  const toggle = () => setByPerson((before) => !before)

  // Behind the members come those whom tasks name alone: they have left, or the group is too large to list its members.
  const uids = [...group.members.map(({ peerInfo }) => peerInfo.peer.id), ...tasks.flatMap(({ memberIds }) => memberIds)]
  // A Set keeps the first place of each value, so members stay in front and nobody appears twice:
  // members 1 and 2 with tasks naming 2 and 3 give 1, 2, 3. The name is what the accordion's
  // search looks at; the uid is turned into a string id further down, because the accordion needs
  // one as its key.
  const people = [...new Set(uids)].map((uid) => ({ uid, name: personName(uid) }))

  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-4" data-testid="project-reports">
      <Typography variant="h6" component="h2" className="mb-4">
        {capital(intl.formatMessage({ id: 'project.reports.projectsReport' }))}
      </Typography>
      <div className="grid grid-cols-1 items-start gap-4 laptop:grid-cols-2">
        <div className="order-last flex min-w-0 flex-col gap-4 laptop:order-none">
          <ReportAccordion
            kind="Member"
            icon={<MembersIcon />}
            title={intl.formatMessage({ id: 'project.reports.tasksReportByPerson' })}
            owners={people.map((person) => ({ ...person, id: String(person.uid) }))}
            tasks={tasks}
            belongs={(task, { uid }) => task.memberIds.includes(uid)}
            header={({ uid }) => (
              <div className="flex items-center gap-3">
                <PersonAvatar uid={uid} />
                <span dir="auto" className="truncate font-medium text-sm text-typo-primary">
                  <PersonName uid={uid} />
                </span>
              </div>
            )}
            isOpen={isByPerson}
            onToggle={toggle}
            now={now}
          />
          <ReportAccordion
            kind="Tag"
            icon={<TagIcon />}
            title={intl.formatMessage({ id: 'project.reports.tasksReportByTags' })}
            owners={(project?.tags ?? []).map(({ rid, title, color }) => ({ id: rid, name: title, color }))}
            tasks={tasks}
            belongs={(task, { id }) => task.tags.some(({ rid }) => rid === id)}
            header={({ name, color }) => <ChipLabel text={name} backgroundColor={normalizeColor(color)} className="self-start" />}
            isOpen={!isByPerson}
            onToggle={toggle}
            now={now}
          />
        </div>
        <Overview tasks={tasks} group={group} now={now} />
      </div>
    </div>
  )
}

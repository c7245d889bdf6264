/*
 * Decides which screen of a course is shown, from the place in the route, the role and whether
 * editing is on. `EducationView` waits for the data and adds the sign-up banner. `Content` turns
 * away from places that are forbidden or gone, then picks the lesson, the student list or the
 * entries, in that order. `Entries` draws one level of the outline and handles opening, folding,
 * editing and deleting. Editing swaps the outline for `everything`, and both components have to
 * make that choice by the same condition.
 */
import { useState } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { useUpToDate } from '../../app/history/up-to-date'
import { openModal } from '../../app/modals'
import type { FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { askToDelete } from '../../ui/elements/outline/deleting'
import { EntryCard } from '../../ui/elements/outline/EntryCard'
import { EntryList } from '../../ui/elements/outline/EntryList'
import type { Entry } from '../../ui/elements/outline/entries'
import { FirstButton, NewButton } from '../../ui/elements/outline/NewButton'
import { type Place, usePlace, useWayBack } from '../../ui/elements/outline/place'
import { SectionHead } from '../../ui/elements/outline/SectionHead'
import { StillLoading } from '../../ui/elements/StillLoading'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { useBreakpoint } from '../../ui/kit/hooks/layout'
import { GraduationCapIcon } from '../../ui/kit/icons'
import { type Course, courseItems, toggleEditing, useCourse } from './course'
import { EducationHeader } from './EducationHeader'
import { EducationLesson } from './EducationLesson'
import { EducationSignUpBanner } from './EducationSignUpBanner'
import { EducationStudentsListView } from './EducationStudentsListView'
import { useUnseen } from './unseen'

/** A course: its sections and lessons, and the talk in each lesson. */
export function EducationView(props: FeatureViewProps) {
  const { peer, group, isAdmin, isGuest } = props
  const course = useCourse(group)
  const isLoaded = useUpToDate(peer) !== 'loading'
  // An empty outline proves nothing until the group is up to date, so it counts as loading. A
  // course that already has entries is shown at once, even while newer data is on its way.
  if (!course || (course.outline.root.length === 0 && !isLoaded))
    return (
      <div className="flex h-full bg-background-backgroundPaper">
        <StillLoading peer={peer} picture={<GraduationCapIcon className="w-20 opacity-80" />} />
      </div>
    )
  return (
    <div className="flex h-full flex-col bg-background-backgroundLight" data-testid="education-subsystem">
      <Content {...props} course={course} isLoaded={isLoaded} />
      {!isAdmin && !isGuest && isLoaded && <EducationSignUpBanner peer={peer} students={course.students} />}
    </div>
  )
}

function Content({ course, isLoaded, ...props }: FeatureViewProps & { course: Course; isLoaded: boolean }) {
  const { group, peer, isAdmin } = props
  const intl = useIntl()
  const { go, tab, studentId, sectionId, kind, itemId } = usePlace()
  const { isEditing } = course
  // Editing concerns the course itself, so it rests while a teacher looks at one student, and the
  // ordinary outline is shown there although `isEditing` stays on.
  const isChanging = isAdmin && isEditing && studentId === undefined
  const outline = isChanging ? course.everything : course.outline
  const isForAdmins = tab === 'students'
  // With an item in the route only the item is checked. A lesson moved out of section 2 therefore
  // still opens from a route that names section 2. A survey counts as missing as soon as editing
  // is switched off.
  const isMissing = itemId ? !outline.byRid.has(itemId) : sectionId !== undefined && !outline.byRid.has(sectionId)
  const isForbidden = isForAdmins && !isAdmin
  // A missing entry may still arrive while loading, so that case waits for `isLoaded`; a forbidden
  // tab needs no waiting. The hook has to run before the returns below, as its place among the
  // hooks must not change.
  useWayBack(peer, isForbidden || (isLoaded && isMissing), isAdmin)
  // Nothing of the course is drawn for such a place. If loading brings the entry, the next render
  // passes this line.
  if (isForbidden || isMissing) return <EmptyScreen isBusy className="h-full" />

  // Comes before the student list and the entries, because an item's route can carry a student or
  // a section as well.
  if (itemId)
    return (
      <>
        <EducationHeader outline={outline} />
        {kind === 'lesson' ? <EducationLesson {...props} lessonId={itemId} studentId={studentId} /> : <NotHere />}
      </>
    )
  if (isForAdmins && studentId === undefined) return <EducationStudentsListView gid={group.id} onOpen={(uid) => go({ studentId: uid })} />
  if (tab === 'results' && !isAdmin) return <EmptyScreen text={intl.formatMessage({ id: 'education.noResults' })} className="h-full" />
  // Turns editing on only if it is off, since the action is a toggle and would otherwise end it.
  const add = () => {
    // The first item is followed by more.
    if (!isEditing) toggleEditing(group.id)
    openModal('educationAddItemTypeSelect', { gid: group.id, sectionId })
  }
  // What is added inside a section is mostly a lesson.
  const newId = sectionId ? 'modals.EducationAddItemTypeSelect.modalTitle' : 'education.common.new'
  const section = sectionId ? outline.byRid.get(sectionId) : undefined
  // Looks at the level that is shown: the inside of the open section, or else the top level. An
  // empty section thus gets its own text even in a full course.
  const isEmpty = (section ? (outline.inside.get(section.rid) ?? []) : outline.root).length === 0
  return (
    <>
      {(sectionId || studentId !== undefined) && <EducationHeader outline={outline} />}
      <div className="relative flex min-h-0 flex-1 flex-col">
        {isEmpty ? (
          <>
            {section && <SectionHead section={section} />}
            <EmptyScreen
              picture={<GraduationCapIcon className="w-20 opacity-80" />}
              text={<FormattedMessage id={section ? 'education.noLesson' : 'education.common.noSectionOrItem'} />}
              action={isAdmin && studentId === undefined && <FirstButton textId={newId} onPress={add} testId="education-fab" />}
              className="flex-1"
            />
          </>
        ) : (
          <Entries peer={peer} gid={group.id} isAdmin={isAdmin} course={course} />
        )}
        {isChanging && !isEmpty && <NewButton textId={newId} onPress={add} testId="education-fab" />}
      </div>
    </>
  )
}

/** The top level of the course, or one section. */
function Entries({ peer, gid, isAdmin, course }: { peer: FeatureViewProps['peer']; gid: number; isAdmin: boolean; course: Course }) {
  const intl = useIntl()
  const { go, studentId, sectionId } = usePlace()
  // The same condition as `isChanging` in `Content`. If the two differed, the emptiness tested
  // there and the entries listed here could come from different outlines.
  const isChangeable = isAdmin && course.isEditing && studentId === undefined
  const outline = isChangeable ? course.everything : course.outline
  const isNarrow = useBreakpoint() === 'mobile'
  // Sections unfolded in place on a narrow screen. This is local state, so it is lost when the
  // list is unmounted, for instance on opening a lesson.
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>(new Set())
  const { ofCourse, ofStudent } = useUnseen(peer.key, outline, isAdmin)
  const unseen = studentId === undefined ? ofCourse : ofStudent(studentId)
  const within: Place = studentId === undefined ? {} : { studentId }

  const fold = (rid: string) =>
    setUnfolded((before) => {
      // A copy, because React skips the update when it gets the same set back. `delete` tells
      // whether the section was unfolded; if it wasn't, it is added.
      const after = new Set(before)
      if (!after.delete(rid)) after.add(rid)
      return after
    })
  // On a narrow screen the lessons of unfolded sections are put right behind their section. With
  // 1, 2 and 5 at the top, 3 and 4 inside 2, and 2 unfolded, the list is 1, 2, 3, 4, 5.
  const entries = sectionId
    ? (outline.inside.get(sectionId) ?? [])
    : isNarrow
      ? outline.root.flatMap((entry) => (unfolded.has(entry.rid) ? [entry, ...outline.inside.get(entry.rid)!] : [entry]))
      : outline.root
  const section = sectionId ? outline.byRid.get(sectionId) : undefined
  // On a narrow screen a section with something inside unfolds instead of opening. An empty one
  // has nothing to unfold and is opened like on a wide screen.
  const open = (entry: Entry) => {
    if (entry.kind !== 'section')
      go({ ...within, ...(entry.sectionId && { sectionId: entry.sectionId }), kind: entry.kind, itemId: entry.rid })
    else if (isNarrow && outline.inside.get(entry.rid)!.length > 0) fold(entry.rid)
    else go({ ...within, sectionId: entry.rid })
  }
  return (
    <EntryList entries={entries} header={section && <SectionHead section={section} />} testId="education-content-root">
      {(entry) => {
        // Counted in `course.outline` even while editing, so surveys and forms don't raise the
        // number: two lessons and a survey make 2. The question before deleting counts in the
        // shown outline, which while editing includes them, and would get 3.
        const count = course.outline.inside.get(entry.rid)?.length
        return (
          <EntryCard
            entry={entry}
            note={
              entry.kind === 'section'
                ? intl.formatMessage({ id: 'education.common.sectionLessonCount' }, { count: count ?? 0 })
                : undefined
            }
            unseen={unseen.byEntry.get(entry.rid) ?? 0}
            onOpen={() => open(entry)}
            onEdit={isChangeable ? () => openModal('educationAddOrUpdateItem', { gid, rid: entry.rid }) : undefined}
            onDelete={
              isChangeable
                ? async () =>
                    (await askToDelete(peer, entry, outline.inside.get(entry.rid)?.length)) && courseItems.remove(peer, [entry.rid])
                : undefined
            }
            isUnfolded={isNarrow && !sectionId && outline.inside.get(entry.rid)?.length ? unfolded.has(entry.rid) : undefined}
            isInside={!sectionId && entry.sectionId !== ''}
          />
        )
      }}
    </EntryList>
  )
}

/** Exams of a course are taken elsewhere. */
const NotHere = () => (
  <EmptyScreen
    picture={<GraduationCapIcon className="w-20 opacity-80" />}
    text={<FormattedMessage id="sidebar.recents.unsupported.sorrow" values={{ br: <br /> }} />}
    className="h-full"
  />
)

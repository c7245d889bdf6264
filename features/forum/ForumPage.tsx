/*
 * Shows one of three places in a forum: the top list, the inside of a section, or the discussion
 * of a subject. The place comes from usePlace and is looked up in the outline that useForum gives,
 * so each press on a card or crumb only changes the place and the page follows. While the history
 * loads, a missing item is not yet taken for a deleted one. Administrators switch on editing,
 * which is shared with the toolbar command, to add and change entries.
 */
import { FormattedMessage } from 'react-intl'
import { useUpToDate } from '../../app/history/up-to-date'
import { openModal } from '../../app/modals'
import type { FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { Crumbs } from '../../ui/elements/outline/Crumbs'
import { EntryCard } from '../../ui/elements/outline/EntryCard'
import { EntryList } from '../../ui/elements/outline/EntryList'
import { FirstButton, NewButton } from '../../ui/elements/outline/NewButton'
import { usePlace, useWayBack } from '../../ui/elements/outline/place'
import { SectionHead } from '../../ui/elements/outline/SectionHead'
import { countUnseen, useUnseenTalk } from '../../ui/elements/outline/unseen'
import { StillLoading } from '../../ui/elements/StillLoading'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { ForumIcon } from '../../ui/kit/icons'
import { EmojiText } from '../../ui/kit/text/EmojiText'
import { ForumSubject } from './ForumSubject'
import { toggleEditing, useForum } from './forum'

/** A forum: its sections and subjects, and the discussion of each subject. */
export function ForumPage({ peer, group, isAdmin, isGuest }: FeatureViewProps) {
  const forum = useForum(group)
  const isLoaded = useUpToDate(peer) !== 'loading'
  const { go, sectionId, itemId } = usePlace()
  const talk = useUnseenTalk(peer.key)
  const { outline, subjects, isEditing } = forum ?? { outline: null, subjects: [], isEditing: false }
  // The same item is looked up twice: ForumSubject needs the subject with its question and answer
  // ids, while the outline's entry is used to find its section.
  const subject = itemId ? subjects.find(({ rid }) => rid === itemId) : undefined
  const entry = itemId ? outline?.byRid.get(itemId) : undefined
  // Within a subject, the section is the one the subject itself names, not the one in the place.
  // The crumbs therefore stay right when the subject has been moved or was opened without a
  // section.
  const section = outline?.byRid.get(itemId ? (entry?.sectionId ?? '') : (sectionId ?? ''))

  // Only a place that names something can be missing; the top list, with neither id, never is.
  const isMissing = itemId ? !subject : sectionId !== undefined && !section
  // Waits for both the outline and the history, since an item that isn't found before then may
  // simply not have arrived.
  useWayBack(peer, outline !== null && isLoaded && isMissing, true)

  // An empty outline may only mean that the items are still on their way, so it is not shown as an
  // empty forum until the history is loaded. If there are items already, they are shown at once.
  if (!outline || (outline.root.length === 0 && !isLoaded))
    return (
      <div className="flex h-full bg-background-backgroundPaper" data-testid="forum-emptyScreen">
        <StillLoading peer={peer} picture={<ForumIcon className="w-20 opacity-80" />} />
      </div>
    )
  // This has to come after the loading screen and before the views below, which count on the item
  // being there.
  if (isMissing) return <EmptyScreen isBusy className="h-full" />
  const list = { name: <FormattedMessage id="forum.list" />, open: () => go({}) }
  // The section's crumb can be pressed only from within a subject. In the section itself it is the
  // last crumb and leads nowhere.
  const within = section
    ? [{ name: <EmojiText text={section.title} />, open: itemId ? () => go({ sectionId: section.rid }) : undefined }]
    : []
  if (itemId)
    return (
      <div className="flex h-full flex-col bg-background-backgroundPaper" data-testid="forum-subsystem">
        <Crumbs testId="forum-header" crumbs={[list, ...within, { name: <EmojiText text={subject?.title ?? ''} /> }]} />
        {subject && <ForumSubject peer={peer} subject={subject} isAdmin={isAdmin} isGuest={isGuest} />}
      </div>
    )

  // Sections first, then the subjects that stand in none.
  const entries = section
    ? (outline.inside.get(section.rid) ?? [])
    : [...outline.sections, ...outline.root.filter(({ kind }) => kind !== 'section')]
  const unseen = countUnseen(talk, outline).byEntry
  const add = () => {
    // The first item is followed by more.
    if (!isEditing) toggleEditing(group.id)
    // At the top there is no section, so the dialog gets undefined and offers both kinds.
    openModal('forumAddItemTypeSelect', { gid: group.id, sectionId: section?.rid })
  }
  return (
    <div className="flex h-full flex-col bg-background-backgroundPaper" data-testid="forum-subsystem">
      {section && <Crumbs testId="forum-header" crumbs={[list, ...within]} />}
      <div className="relative flex min-h-0 flex-1 flex-col">
        {entries.length === 0 ? (
          <>
            {section && <SectionHead section={section} />}
            <EmptyScreen
              picture={<ForumIcon className="w-20 opacity-80" />}
              text={<FormattedMessage id="menu.projectFilter.nothingToShow" />}
              action={isAdmin && <FirstButton textId="forum.addNewItem" testId="forum-fab" onPress={add} />}
              className="flex-1"
            />
          </>
        ) : (
          <EntryList
            entries={entries}
            header={section && <SectionHead section={section} />}
            testId={section ? 'forum-sectionsItems' : 'forum-sectionsAndItemsView'}
          >
            {(one) => (
              <EntryCard
                entry={one}
                unseen={unseen.get(one.rid) ?? 0}
                testId="forumItemView"
                onOpen={() =>
                  go(
                    one.kind === 'section'
                      ? { sectionId: one.rid }
                      : { ...(section && { sectionId: section.rid }), kind: 'subject', itemId: one.rid },
                  )
                }
                onEdit={isAdmin && isEditing ? () => openModal('forumAddOrUpdateItem', { gid: group.id, rid: one.rid }) : undefined}
              />
            )}
          </EntryList>
        )}
        {isAdmin && isEditing && entries.length > 0 && <NewButton textId="forum.addNewItem" testId="forum-fab" onPress={add} />}
      </div>
    </div>
  )
}

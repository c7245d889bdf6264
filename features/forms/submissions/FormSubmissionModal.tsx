/*
 * Shows one submission in a modal: its answers and, for administrators or where the settings let
 * members read it, tabs with comments, media and files. The submission is looked up by `rid` in
 * the live list on each render, so changes and deletion show up while the modal is open. Having it
 * open also marks what is new about it as seen, once somebody looks. Editing doesn't happen here:
 * it is noted in the editing module, and the form's own page takes over after the modals close.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useLocation, useNavigate } from 'react-router'
import { Api } from '../../../api'
import { useCurrentPeer } from '../../../app/chat/dialogs'
import { markSeen } from '../../../app/chat/seen'
import { removeItems } from '../../../app/features/items'
import { isLookedAt, onLook } from '../../../app/frame/looked-at'
import type { UiMessage } from '../../../app/messages/message'
import { isPart, onlyComments } from '../../../app/messages/talk'
import { countComments } from '../../../app/messages/threads'
import { ask, closeAllModals } from '../../../app/modals'
import { isGroupAdmin } from '../../../app/peers/group'
import { useGroup, useUser } from '../../../app/peers/live'
import { groupPeer, type UiPeer } from '../../../app/peers/peer'
import { exactName } from '../../../app/peers/people'
import { ThreadSection } from '../../../ui/conversation/threads/ThreadSection'
import { FormSubmissionView } from '../../../ui/elements/form/FormSubmissionView'
import { NoFiles } from '../../../ui/elements/form/NoFiles'
import { FormPlaceContext } from '../../../ui/elements/form/place'
import { ThreadMedia } from '../../../ui/elements/form/ThreadMedia'
import { UnreadBadge } from '../../../ui/elements/UnreadBadge'
import { useGone } from '../../../ui/elements/use-gone'
import { useName } from '../../../ui/elements/use-name'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { ModalFoot, ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Tabs } from '../../../ui/kit/components/Tabs'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { useDefinition, useFormSettings } from '../definition'
import { enableEditMode, type ListView } from '../editing'
import { type Submission, useSubmissions } from '../forms'
import { rightsOn } from './rights'
import { Sender } from './Sender'
import { useUnseen } from './seen'

const isFile = ({ content }: UiMessage) => content.content === 'document'

/** One submission with its discussion. */
export default function FormSubmissionModal({ isOpen, onClose, gid, rid, isTalk, list }: DialogProps<'formSubmission'>) {
  const text = useName()
  const peer = useMemo(() => groupPeer(gid), [gid])
  const submissions = useSubmissions(peer)
  // `undefined` while the list is loading as well as after a deletion; `submissions !== null`
  // tells the two apart below.
  const submission = submissions?.find((one) => one.rid === rid)
  const [tab, setTab] = useState<'view' | 'comments' | 'media' | 'files'>(isTalk ? 'comments' : 'view')
  const group = useGroup(gid)
  const settings = useFormSettings(group)
  const isAdmin = isGroupAdmin(group)
  const canRead = isAdmin || settings.canReadTimeLine

  // Deleted meanwhile, here or by somebody else.
  const last = useRef(submission)
  // Remembers the submission as last found, so that `target` still names its sender once it has
  // left the list.
  if (submission) last.current = submission
  const target = last.current && { peer, parentId: rid, receiverId: last.current.senderId }
  // A list that is still `null` doesn't count as a deletion, or the modal would be taken for gone
  // while it loads.
  useGone(submissions !== null && !submission, { isOpen, onClose }, target)
  useMarkSeen(peer, submission)

  // Of the files among the answers only those that hold: others were replaced since.
  const files = useMemo(() => {
    // All answers in one string, to look up the `rid` of a file in it. With the answers `a1` and
    // `b2` it is `a1,b2`: a file that is a part stays with the rid `b2` and drops out with `c3`.
    // Files that are no part pass without this test.
    const answers = submission?.answers.map(({ value }) => value).join() ?? ''
    // The memo keeps the same function until the submission changes, so the thread doesn't get a
    // new filter on each render.
    return (messages: readonly UiMessage[]) =>
      messages.filter((message) => isFile(message) && (!isPart(message.ext) || answers.includes(message.rid)))
  }, [submission])
  // Comments and files are the same thread under the submission, told apart by `filter` alone.
  // Without a `target` there is nothing to show yet.
  const thread = (filter: typeof onlyComments, canWrite: boolean, empty?: ReactNode) =>
    target && <ThreadSection target={target} filter={filter} canWrite={canWrite} onLeave={closeAllModals} empty={empty} />
  const noFiles = <NoFiles openComments={() => setTab('comments')} />
  // Built only for those who may read. The note about the reader appears to administrators when
  // the sender can read along and isn't the administrator himself. Administrators can write
  // comments in any case, others only with `canWriteTimeLine`, while the files tab takes no input.
  const discussion = () => [
    {
      id: 'comments' as const,
      label: (
        <>
          {text('modals.formSubmission.comments')}
          <UnreadBadge peer={peer} rid={rid} />
        </>
      ),
      testId: 'form-submission-comments',
      content: (
        <>
          {isAdmin && settings.canReadTimeLine && submission && submission.senderId !== Api.getUid() && (
            <Reader uid={submission.senderId} />
          )}
          {thread(onlyComments, isAdmin || settings.canWriteTimeLine)}
        </>
      ),
    },
    {
      id: 'media' as const,
      label: text('modals.formSubmission.media'),
      content: <ThreadMedia peer={peer} parentId={rid} empty={noFiles} />,
    },
    { id: 'files' as const, label: text('modals.formSubmission.files'), content: thread(files, false, noFiles) },
  ]
  return (
    <FormPlaceContext value={{ peer, submissionId: rid, senderId: submission?.senderId ?? null }}>
      <ModalFrame
        isOpen={isOpen}
        onClose={onClose}
        width="sm"
        fullScreenBelow="sm"
        height="min(800px, 92vh)"
        isBare
        foot={null}
        titleFormattedMessageId="modals.formSubmission.modalTitle"
        testId="form-submission"
      >
        {submission ? (
          <Tabs
            isFullWidth
            className="min-h-0 flex-1"
            panelClassName="flex flex-col"
            value={tab}
            onChange={setTab}
            items={[
              {
                id: 'view',
                label: text('modals.formSubmission.formSubmissionView'),
                content: <Answers gid={gid} submission={submission} list={list} onClose={onClose} />,
              },
              ...(canRead ? discussion() : []),
            ]}
          />
        ) : (
          <EmptyScreen isBusy />
        )}
      </ModalFrame>
    </FormPlaceContext>
  )
}

/** Administrators take the discussion for theirs alone, as the fields beside it are. */
function Reader({ uid }: { uid: number }) {
  const text = useIntl()
  const user = useUser(uid)
  return (
    <p className="border-dividerBorder border-b px-4 py-2 text-center text-typo-secondary text-xs" data-testid="discussion-reader">
      {text.formatMessage({ id: 'modals.formSubmission.senderReads' }, { name: user?.completeName ?? '' })}
    </p>
  )
}

/**
 * Marks what is unseen about the open submission as seen, at once if somebody is looking and
 * otherwise on the next look. The rids are joined to a string, such as `a,b`, because an effect
 * compares its dependencies by identity: an array made anew would start it again on each render.
 * They are split at the comma later, so a rid must not contain one.
 */
function useMarkSeen(peer: UiPeer, submission: Submission | undefined): void {
  const unseen = useUnseen(peer, submission ? [submission] : [])
  const rids = submission && unseen.get(submission.rid)?.join()
  useEffect(() => {
    // Without a submission or anything unseen there is nothing to listen for.
    if (!rids) return
    // A change may come while nobody is there.
    const look = () => isLookedAt() && void markSeen(peer, rids.split(','))
    look()
    // What `onLook` returns serves React as the clean-up, when the rids change or the modal goes
    // away.
    return onLook(look)
  }, [peer, rids])
}

interface AnswersProps {
  gid: number
  submission: Submission
  list: ListView | undefined
  onClose: () => void
}

function Answers({ gid, submission, list, onClose }: AnswersProps) {
  const text = useName()
  const group = useGroup(gid)
  const { elements, pages } = useDefinition(group)
  const { canEdit, canDelete } = rightsOn(group, submission.senderId)
  const current = useCurrentPeer()
  const navigate = useNavigate()
  const { search } = useLocation()
  const peer = groupPeer(gid)
  // The edit is noted before the modals close and the page changes, so that the form's view finds
  // it. Navigation is needed only if another conversation, or none, is open; the query of the
  // address is kept.
  const edit = () => {
    enableEditMode(gid, submission.rid, list)
    closeAllModals()
    if (current?.key !== peer.key) void navigate(`/im/${peer.key}${search}`)
  }
  // The comments are counted first, because the question names how many go along with the
  // submission. Unless the answer is yes, nothing is removed and the modal stays open.
  const remove = async () => {
    const comments = await countComments(peer, submission.rid)
    if (!(await ask('modals.confirm.deleteSubmission', { what: exactName(submission.senderId), effects: [['comments', comments]] }))) return
    removeItems(peer, [submission.rid])
    onClose()
  }
  // The foot is left out when neither right is given, so no empty bar remains.
  return (
    <>
      <div className="min-h-0 flex-1 overflow-y-auto px-6 py-5">
        <Sender submission={submission} />
        <FormSubmissionView
          elements={elements}
          pages={pages}
          answers={submission.answers}
          number={submission.number}
          isAdmin={isGroupAdmin(group)}
        />
      </div>
      {(canEdit || canDelete) && (
        <ModalFoot className="border-dividerBorder border-t">
          {canDelete && (
            <Button color="error" onPress={() => void remove()} data-testid="form-submission-delete">
              {text('button.delete')}
            </Button>
          )}
          {canEdit && (
            <Button variant="contained" onPress={edit} data-testid="form-submission-edit">
              {text('button.edit')}
            </Button>
          )}
        </ModalFoot>
      )}
    </>
  )
}

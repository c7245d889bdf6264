import { useState } from 'react'
import { useIntl } from 'react-intl'
import { openModal } from '../../app/modals'
import { setting } from '../../app/peers/group'
import type { UiPeer } from '../../app/peers/peer'
import { FormSkeleton } from '../../ui/conversation/page/FeatureSkeleton'
import type { FeatureScreen, FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { Button } from '../../ui/kit/components/Button'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { AddIcon, CommentIcon, FormIcon } from '../../ui/kit/icons'
import { cloneForm } from './clone'
import { useDefinition, useFormSettings } from './definition'
import { useEditedRid, useGoneSubmission, useResumedEdit } from './editing'
import { FormFiller } from './fill/FormFiller'
import { FormSubmissionSuccessModal, type Sent } from './fill/FormSubmissionSuccessModal'
import { type Submission, useSubmissions } from './forms'
import { useUnreadComments, useUnseen } from './submissions/seen'

/** A form as its members see it: something to fill in. */
function FormView({ peer, group, isAdmin, isGuest }: FeatureViewProps) {
  const intl = useIntl()
  const submissions = useSubmissions(peer)
  const definition = useDefinition(group)
  const settings = useFormSettings(group)
  const editedRid = useEditedRid(group.id)
  const [sent, setSent] = useState<Sent | null>(null)
  const edited = submissions?.find(({ rid }) => rid === editedRid) ?? null
  useResumedEdit(peer, submissions)
  useGoneSubmission(peer, editedRid, submissions !== null && editedRid !== null && !edited)
  if (!submissions) return <FormSkeleton />
  if (isGuest || definition.elements.length === 0)
    return (
      <EmptyScreen
        className="h-full"
        picture={<FormIcon className="w-20 opacity-80" />}
        title={group.name}
        text={group.about}
        action={
          isAdmin &&
          !isGuest && (
            <Button
              variant="contained"
              size="large"
              startIcon={<AddIcon className="w-5" />}
              onPress={() => openModal('formFields', { gid: group.id })}
              data-testid="form-newField"
            >
              {intl.formatMessage({ id: 'form.newField' })}
            </Button>
          )
        }
      />
    )
  return (
    <div className="flex h-full flex-col">
      {(isAdmin || settings.canReadTimeLine) && <Comments peer={peer} submissions={submissions} />}
      <div className="min-h-0 flex-1">
        <FormFiller
          key={edited?.rid ?? 'new'}
          peer={peer}
          group={group}
          isAdmin={isAdmin}
          definition={definition}
          settings={settings}
          submissions={submissions}
          edited={edited}
          onSent={setSent}
        />
      </div>
      {sent && (
        <FormSubmissionSuccessModal sent={sent} elements={definition.elements} submissions={submissions} onClose={() => setSent(null)} />
      )}
    </div>
  )
}

/** Where the comments stand that the list of conversations tells of; the form itself shows none. */
function Comments({ peer, submissions }: { peer: UiPeer; submissions: readonly Submission[] }) {
  const intl = useIntl()
  const unread = useUnreadComments(peer)
  const discussed = submissions.filter(({ rid }) => unread.has(rid))
  if (discussed.length === 0) return null
  return (
    <Button
      variant="tonal"
      startIcon={<CommentIcon className="w-5" />}
      className="m-2 shrink-0"
      // One after the other: among hundreds of submissions nobody would find those that are meant.
      onPress={() => openModal('formSubmission', { gid: peer.id, rid: discussed[0]!.rid, isTalk: true })}
      data-testid="form-comments"
    >
      {intl.formatMessage({ id: 'message.unreadCount' }, { count: discussed.reduce((sum, { rid }) => sum + unread.get(rid)!, 0) })}
    </Button>
  )
}

export default {
  View: FormView,
  useCommands: ({ group }) => [
    {
      textId: 'tooltip.toolbar.mySubmissions',
      icon: 'List',
      testId: 'form-mySubmissions',
      run: () => openModal('formSubmissions', { gid: group.id, displayAll: false }),
    },
  ],
  useInfoCommands({ peer, group, isAdmin }) {
    const unseen = useUnseen(peer, useSubmissions(peer) ?? []).size
    const gid = group.id
    const exportXlsx = {
      textId: 'modals.dialogInfo.group.form.exportXlsx',
      icon: 'Download',
      testId: 'form-exportXlsx',
      run: () => openModal('formExport', { gid, format: 'xlsx' }),
    }
    // Members have their own submissions.
    if (!isAdmin) return [group.isMember && exportXlsx]
    return [
      {
        textId: 'modals.formSettings.modalTitle',
        icon: 'Settings',
        testId: 'openFormSettings-modal',
        run: () => openModal('formSettings', { gid }),
      },
      {
        textId: 'modals.dialogInfo.group.form.submissions',
        icon: 'List',
        testId: 'open-formSubmissionsModal',
        badge: unseen,
        run: () => openModal('formSubmissions', { gid, displayAll: true }),
      },
      {
        textId: 'modals.dialogInfo.group.form.schema',
        icon: 'Form',
        testId: 'form-editFormField',
        run: () => openModal('formFields', { gid }),
      },
      setting(group, 'meta-schema') !== undefined && {
        textId: 'modals.dialogInfo.group.clone',
        icon: 'Copy',
        testId: 'form-clone',
        run: () => cloneForm(group),
      },
      {
        textId: 'modals.dialogInfo.group.form.exportCsv',
        icon: 'Download',
        testId: 'form-exportCsv',
        run: () => openModal('formExport', { gid, format: 'csv' }),
      },
      exportXlsx,
    ]
  },
} satisfies FeatureScreen

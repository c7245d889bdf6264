/*
 * Plugs forms into the conversation page, giving it the view that fills it and the commands for
 * its toolbar and info dialog. The view reads submissions, definition and settings of the group
 * and settles on a skeleton, an empty screen or the filler. Which submission is being edited comes
 * from the editing module by group id, so an edit begun in a modal is picked up here. Once
 * something is sent, the view keeps the result until the success modal closes. The commands pass
 * little more than the group id to the modals they open, which read the data for themselves.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { openModal } from '../../app/modals'
import { setting } from '../../app/peers/group'
import { FormSkeleton } from '../../ui/conversation/page/FeatureSkeleton'
import type { FeatureScreen, FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { UnreadComments } from '../../ui/elements/UnreadComments'
import { Button } from '../../ui/kit/components/Button'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { AddIcon, FormIcon } from '../../ui/kit/icons'
import { cloneForm } from './clone'
import { useDefinition, useFormSettings } from './definition'
import { goOnIn, useEditedRid, useGoneSubmission, useResumedEdit } from './editing'
import { FormFiller } from './fill/FormFiller'
import { FormSubmissionSuccessModal, type Sent } from './fill/FormSubmissionSuccessModal'
import { useSubmissions } from './forms'
import { useUnseen } from './submissions/seen'

/** A form as its members see it: something to fill in. */
function FormView({ peer, group, isAdmin, isGuest }: FeatureViewProps) {
  const intl = useIntl()
  const submissions = useSubmissions(peer)
  const definition = useDefinition(group)
  const settings = useFormSettings(group)
  const editedRid = useEditedRid(group.id)
  const [sent, setSent] = useState<Sent | null>(null)
  // `null` both when nothing is being edited and when the edited submission isn't among those
  // loaded.
  const edited = submissions?.find(({ rid }) => rid === editedRid) ?? null
  useResumedEdit(peer, submissions)
  // An edit counts as gone only once the submissions are there: while they are `null` nothing can
  // be found, and an edit would be given up too early.
  useGoneSubmission(peer, editedRid, submissions !== null && editedRid !== null && !edited)
  // `sent` still holds the old value after `setSent(null)`, as the state of this render doesn't
  // change, so its list can be read afterwards.
  const closeSuccess = () => {
    setSent(null)
    goOnIn(group.id, sent?.list)
  }
  // Stands below the hooks, because React needs the same hooks in the same order on each render.
  if (!submissions) return <FormSkeleton />
  // Guests get the empty screen even if the form has fields. Only an administrator who is no guest
  // gets the button for the first field.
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
              onPress={() => openModal('formFields', { gid: group.id, isNew: true })}
              data-testid="form-newField"
            >
              {intl.formatMessage({ id: 'form.newField' })}
            </Button>
          )
        }
      />
    )
  // The key gives the filler a fresh start when another submission is edited or the edit ends.
  // Without it, what was typed for one would stay in the state of the next.
  return (
    <div className="flex h-full flex-col bg-background-backgroundLight">
      {(isAdmin || settings.canReadTimeLine) && (
        <UnreadComments peer={peer} items={submissions} open={(rid) => openModal('formSubmission', { gid: group.id, rid, isTalk: true })} />
      )}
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
      {sent && <FormSubmissionSuccessModal sent={sent} elements={definition.elements} submissions={submissions} onClose={closeSuccess} />}
    </div>
  )
}

/** The header says how many submissions are new, up to 99: nobody waits there for the first of thousands to be looked through. */
const LOOKED_AT = 200

export default {
  View: FormView,
  useCommands: ({ group }) => [
    {
      textId: 'tooltip.toolbar.mySubmissions',
      icon: 'List',
      testId: 'form-mySubmissions',
      // `displayAll: false` lists one's own submissions, for administrators too.
      run: () => openModal('formSubmissions', { gid: group.id, displayAll: false }),
    },
  ],
  useInfoCommands({ peer, group, isAdmin }) {
    const newest = useSubmissions(peer)?.slice(0, LOOKED_AT) ?? []
    // Hooks can't be skipped, so for members it runs on an empty list.
    const unseen = useUnseen(peer, isAdmin ? newest : []).size
    const gid = group.id
    const exportXlsx = {
      textId: 'modals.dialogInfo.group.form.exportXlsx',
      icon: 'Download',
      testId: 'form-exportXlsx',
      run: () => openModal('formExport', { gid, format: 'xlsx' }),
    }
    // Members have their own submissions.
    if (!isAdmin) return [group.isMember && exportXlsx]
    // An entry may be `false`, as the one for cloning is without the `meta-schema` setting, so
    // whoever takes this list has to pass over such entries.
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

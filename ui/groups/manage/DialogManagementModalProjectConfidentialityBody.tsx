/*
 * Offers one switch that hides the message text of a project from notifications. It takes effect
 * without a save button, and asks first when the text is to be shown again.
 */
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { checkOnline } from '../../../app/failures'
import { ask } from '../../../app/modals'
import { useSaving } from '../../elements/use-saving'
import { SwitchField } from '../../kit/components/fields/choices'

/** Keeps the text of a project's messages out of notifications. */
export function DialogManagementModalProjectConfidentialityBody({ group }: { group: JsGroup }) {
  const intl = useIntl()
  const { isBusy, save } = useSaving(() => {}, 'common.simpleError')
  // Hiding goes straight through; only showing the text again needs a yes.
  const change = async (isHidden: boolean) => {
    if (!checkOnline()) return
    // What somebody has read, switching it on again doesn't take back.
    if (!isHidden && !(await ask('modals.confirm.endConfidentiality'))) return
    // The switch shows the value of the group and keeps none of its own. After a failure or a
    // called-off question it therefore still stands where the group does, and nothing has to be
    // set back.
    await save(() => Api.editGroupIsNotificationTextHidden(group.id, isHidden))
  }
  return (
    <div className="px-6 pt-3 pb-6">
      <SwitchField
        labelId="modals.dialogInfo.dialogManagement.projectConfidentiality.title"
        hint={intl.formatMessage({ id: 'modals.dialogInfo.dialogManagement.bodies.projectConfidentiality.description' })}
        value={group.isNotificationTextHidden}
        onChange={(isHidden) => void change(isHidden)}
        disabled={isBusy}
        testId="project-confidentiality"
      />
    </div>
  )
}

import { expect, test } from 'vitest'
import { applyOperations, type JsGroupAdminSettings } from '../../../api'
import { FLAGS, saveFlags } from './permissions'

test('what another administrator settles while one saves stays beside it', async () => {
  let stored = Object.fromEntries(FLAGS.map((flag) => [flag, false])) as unknown as JsGroupAdminSettings
  // His request arrives between the first answer and the own one.
  const others = [{ stopMembersSendFile: true }]
  applyOperations({
    async loadGroupPermission() {
      const answer = stored
      stored = { ...stored, ...others.pop() }
      return answer
    },
    async saveGroupPermissions(_, flags) {
      stored = flags
      return null
    },
  })
  const shown = await saveFlags(1, { canMembersInvite: true })
  expect(stored).toMatchObject({ canMembersInvite: true, stopMembersSendFile: true, stopMembersSendMessage: false })
  expect(shown).toEqual(stored)
})

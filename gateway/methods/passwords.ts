/*
 * Sets a new password for the asking user, who proves himself with the old password or with a
 * code; the proof comes before setPassword.
 */
import * as rpc from '../../engine/schema/auth'
import { on } from '../handlers'
import { checkPassword, setPassword } from '../passwords'
import { refuse } from '../service'
import { checkOwnCode, tryOnce } from './auth'

const SHORTEST = 4

const wanted = (password: string): string => (password.length < SHORTEST ? refuse('PASSWORD_TOO_SHORT') : password)

export const passwordMethods = [
  on(rpc.ChangePassword, ({ service, me }, { oldPassword, newPassword }) => {
    tryOnce(service, `${me}`, 'PASSWORD_INVALID', () => checkPassword(service, me, oldPassword))
    // An empty new password skips the length check and passes undefined on. After a forgotten
    // password it is refused as too short.
    setPassword(service, me, newPassword ? wanted(newPassword) : undefined)
  }),
  // The code is the one that everybody knows here, so nothing has to be sent.
  on(rpc.ForgetPasswordSendCode, () => {}),
  on(rpc.ChangeForgetPassword, (context, { code, newPassword }) => {
    checkOwnCode(context, code, null)
    setPassword(context.service, context.me, wanted(newPassword))
  }),
]

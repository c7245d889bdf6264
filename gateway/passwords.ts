import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import { refuse, type Service } from './service'

// Passwords are a second secret beside the code; accounts without one need none.

const digest = (password: string, salt: Buffer) => scryptSync(password, salt, 32)

const stored = ({ store }: Service, user: number) =>
  store.get<{ password: Uint8Array | null }>('SELECT password FROM users WHERE id = ?', user)?.password

export const hasPassword = (service: Service, user: number): boolean => Boolean(stored(service, user))

export function checkPassword(service: Service, user: number, password: string | undefined): void {
  const known = stored(service, user)
  if (!known) return
  const bytes = Buffer.from(known)
  if (!timingSafeEqual(digest(password ?? '', bytes.subarray(0, 16)), bytes.subarray(16))) refuse('PASSWORD_INVALID')
}

/** Without a password the account has none from now on. */
export function setPassword({ store }: Service, user: number, password: string | undefined): void {
  const salt = randomBytes(16)
  store.run('UPDATE users SET password = ? WHERE id = ?', password ? Buffer.concat([salt, digest(password, salt)]) : null, user)
}

import type { User } from '../../model/user'
import type { JsPreferencesStorage } from '../../runtime/storage/preferences'

/** Whose number is whose. */
export class PhoneLinks {
  constructor(private readonly preferences: JsPreferencesStorage) {}

  /** Null for a number that belongs to nobody known. */
  uidOf(phone: bigint): number | null {
    const uid = this.preferences.getInt(`phone_${phone}`, -1)
    return uid === -1 ? null : uid
  }

  link(user: User): void {
    this.set(user, user.uid)
  }
  unlink(user: User): void {
    this.set(user, -1)
  }

  private set(user: User, uid: number): void {
    for (const { kind, value } of user.contactRecords) {
      const key = `phone_${value}`
      // Every change of a person comes by here, and writing costs more than reading.
      if (kind === 'phone' && this.preferences.getString(key) !== String(uid)) this.preferences.putInt(key, uid)
    }
  }
}

/*
 * Keeps how far the first start has come as watchable values backed by boolean preferences. The
 * constructor restores everything from the stored flags, and later changes go to the model first
 * and then to the preference. That appLoaded is true is never stored itself: it follows from the
 * set of finished loads.
 */
import type { JsPreferencesStorage } from '../../runtime/storage/preferences'
import { ValueModel } from './value-model'

const LOADS = {
  dialogs: 'app.dialogs.loaded',
  contacts: 'app.contacts.loaded',
  phoneBook: 'app.contacts.imported',
  settings: 'app.settings.loaded',
} as const

export type Load = keyof typeof LOADS

/** How far the first start has come. It is remembered, so that a later start begins with everything in place. */
export class AppStateVM {
  readonly dialogsEmpty: ValueModel<boolean>
  readonly contactsEmpty: ValueModel<boolean>
  /** Until the first dialog or contact appears. */
  readonly appEmpty: ValueModel<boolean>
  readonly appLoaded: ValueModel<boolean>
  private readonly done: Set<Load>

  constructor(private readonly preferences: JsPreferencesStorage) {
    this.dialogsEmpty = new ValueModel(preferences.getBool('app.dialogs.empty', true))
    this.contactsEmpty = new ValueModel(preferences.getBool('app.contacts.empty', true))
    this.appEmpty = new ValueModel(preferences.getBool('app.empty', true))
    // Must be filled before appLoaded is made, because isComplete counts this set. With three of
    // the four flags stored, 3 === 4 gives false and the start still counts as unfinished.
    this.done = new Set((Object.keys(LOADS) as Load[]).filter((load) => preferences.getBool(LOADS[load], false)))
    this.appLoaded = new ValueModel(this.isComplete)
  }

  setDialogsEmpty(empty: boolean): void {
    this.setEmpty('app.dialogs.empty', this.dialogsEmpty, empty)
  }

  setContactsEmpty(empty: boolean): void {
    this.setEmpty('app.contacts.empty', this.contactsEmpty, empty)
  }

  isLoaded(load: Load): boolean {
    return this.done.has(load)
  }

  markLoaded(load: Load): void {
    if (this.done.has(load)) return
    this.done.add(load)
    this.preferences.putBool(LOADS[load], true)
    this.appLoaded.change(this.isComplete)
  }

  private get isComplete(): boolean {
    return this.done.size === Object.keys(LOADS).length
  }

  private setEmpty(key: string, model: ValueModel<boolean>, empty: boolean): void {
    if (model.change(empty)) this.preferences.putBool(key, empty)
    // Goes one way: nothing here sets appEmpty back to true. After contacts were filled and
    // emptied again, contactsEmpty is true but appEmpty stays false, also after a restart.
    if (!empty && this.appEmpty.change(false)) this.preferences.putBool('app.empty', false)
  }
}

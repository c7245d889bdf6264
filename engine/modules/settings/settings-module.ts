import { CoreModule } from '../container/core-module'

export class SettingsModule extends CoreModule {
  override run(): void {}

  getBool(key: string, missing: boolean): boolean {
    return this.modules.preferences.getBool(`app.settings.${key}`, missing)
  }
  changeBool(key: string, value: boolean): void {
    this.modules.preferences.putBool(`app.settings.${key}`, value)
  }
}

import type { ActorHandle } from '../../runtime/actors/system'
import type { Modules } from '../container/modules'
import { AppStateVM } from '../values/app-state'
import { Startup, type StartupMessage } from './startup-actor'

/** Knows how far the start of an account has come. */
export class StartupModule {
  readonly appState: AppStateVM
  private readonly actor: ActorHandle<StartupMessage>

  constructor(modules: Modules) {
    this.appState = new AppStateVM(modules.preferences)
    this.actor = modules.system.actorOf('startup', () => new Startup(modules))
  }

  run(): void {
    this.actor.send({ type: 'Start' })
  }

  /** A step of the start-up is done. */
  milestone(message: StartupMessage): void {
    this.actor.send(message)
  }
}

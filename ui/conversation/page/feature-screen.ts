import type { ComponentType } from 'react'
import type { JsGroup } from '../../../api'
import { featureOf } from '../../../app/features/registry'
import type { UiPeer } from '../../../app/peers/peer'
import type { MenuCommand } from '../../kit/components/CommandMenu'
import { fetchOnce } from '../../kit/lazy-unit'

export interface FeatureViewProps {
  peer: UiPeer
  group: JsGroup
  isAdmin: boolean
  isGuest: boolean
}

/**
 * What the groups of a feature show in place of a message list. The default export of the module that `screen` of its
 * `feature.ts` loads.
 */
export interface FeatureScreen {
  View: ComponentType<FeatureViewProps>
  /** Entries of the conversation's header: buttons where there is room, else part of its menu. A hook, so it may follow stores. */
  useCommands?(props: FeatureViewProps): readonly (MenuCommand | false | null | undefined)[]
  /** Entries of the group's information panel: the feature's settings and exports. */
  useInfoCommands?(props: FeatureViewProps): readonly (MenuCommand | false | null | undefined)[]
  /** Stands above those entries, such as how far a project has come. */
  InfoSection?: ComponentType<FeatureViewProps>
}

const screens = new Map<string, () => Promise<FeatureScreen>>()

export const hasScreen = (type: string | undefined): boolean => Boolean(featureOf(type)?.screen)

export function loadScreen(type: string): Promise<FeatureScreen> {
  let screen = screens.get(type)
  if (!screen) {
    screen = fetchOnce(async () => {
      const module = (await featureOf(type)?.screen?.()) as { default: FeatureScreen }
      return module.default
    })
    screens.set(type, screen)
  }
  return screen()
}

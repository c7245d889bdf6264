import type { GroupTypeName, JsUser } from '../../../api'
import { getWhitebrandValues, type WhitebrandValues } from '../../../app/brand'
import { groupTypes } from '../../../app/features/registry'
import { useCurrentUser } from '../../../app/peers/live'

const ALL = [...groupTypes].flatMap(([type, { number }]): [GroupTypeName, number][] => (number ? [[type, number]] : []))

const numbers = (text: unknown): readonly unknown[] => {
  try {
    const list: unknown = typeof text === 'string' ? JSON.parse(text) : []
    return Array.isArray(list) ? list : []
  } catch (error) {
    console.warn('The list of allowed group types is unreadable', error)
    return []
  }
}

/** The kinds of group that a user may create. An administrator may create all, whatever the brand offers. */
export function enabledSubsystems(
  ext: JsUser['ext'] | undefined,
  brand: Pick<WhitebrandValues, 'hasPlus' | 'notAllowedSubsystemsInPlus'>,
): readonly GroupTypeName[] {
  const roles = ext?.admin_roles
  if (typeof roles === 'string' && roles.split(',').some((role) => role.trim() === 'admin')) return ALL.map(([name]) => name)
  if (!brand.hasPlus) return []
  const allowed = ext?.admin_subsystems
  const own = numbers(allowed)
  return ALL.filter(([, number]) => !brand.notAllowedSubsystemsInPlus.includes(number) && own.includes(number)).map(([name]) => name)
}

export const useEnabledSubsystems = (): readonly GroupTypeName[] => enabledSubsystems(useCurrentUser()?.ext, getWhitebrandValues())

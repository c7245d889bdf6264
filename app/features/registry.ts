import type { GroupTypeName } from '../../api'
import type { Feature, GroupTypeFacts } from './feature'

// Each feature names itself in its own folder; nobody keeps a list.
const found = import.meta.glob<{ default: Feature }>('../../features/*/feature.ts', { eager: true })

const features = new Map(Object.values(found).map(({ default: entry }) => [entry.type as string, entry]))

export const featureOf = (groupType: string | null | undefined): Feature | undefined => features.get(groupType ?? '')

/** Types of groups that are no feature. */
const others: Partial<Record<GroupTypeName, GroupTypeFacts>> = {
  group: { number: 1, icon: 'Group', offered: [1, 1] },
  channel: { number: 2, icon: 'Channel', offered: [1, 2] },
  network: { number: 8, icon: 'Network', offered: [1, 3] },
  organ: { number: 7, icon: 'Organisation' },
  mailbox: { icon: 'Mail' },
  signal: { number: 10 },
  shop: { number: 16 },
}

export const groupTypes = new Map(
  Object.entries({ ...others, ...Object.fromEntries([...features].map(([type, { group }]) => [type, group])) }),
) as ReadonlyMap<GroupTypeName, GroupTypeFacts>

const typesByRow: GroupTypeName[][] = []
for (const [type, { offered }] of groupTypes) if (offered) (typesByRow[offered[0] - 1] ??= [])[offered[1] - 1] = type

/** What a new group can be, as the dialog for it shows them: conversations; places of work; learning and publishing. */
export const offeredTypes: readonly (readonly GroupTypeName[])[] = typesByRow

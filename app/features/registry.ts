import type { Feature } from './feature'

// Each feature names itself in its own folder; nobody keeps a list.
const found = import.meta.glob<{ default: Feature }>('../../features/*/feature.ts', { eager: true })

const features = new Map(Object.values(found).map(({ default: entry }) => [entry.type as string, entry]))

export const featureOf = (groupType: string | null | undefined): Feature | undefined => features.get(groupType ?? '')

import { type ComponentType, lazy, Suspense } from 'react'

// What features keep running while the main screen is shown. Each names itself in its own folder; nobody keeps a list.
const found = import.meta.glob<{ default: ComponentType }>('../../features/*/resident.tsx')

const Nothing: ComponentType = () => null

const residents = Object.entries(found).map(([name, load]) => ({
  name,
  Resident: lazy(() =>
    load().catch((error: unknown) => {
      console.error(`${name} could not be loaded`, error)
      return { default: Nothing }
    }),
  ),
}))

/** Stands once in the main screen. */
export const Residents = () =>
  residents.map(({ name, Resident }) => (
    <Suspense key={name}>
      <Resident />
    </Suspense>
  ))

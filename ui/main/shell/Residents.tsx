import { Suspense } from 'react'
import { ErrorBoundary } from '../../kit/components/ErrorBoundary'
import { lazyUnit } from '../../kit/lazy-unit'

// Features that must run wherever the person is, such as the updater, stand in `resident.tsx` of their folder.
const found = import.meta.glob<{ default: () => React.ReactNode }>('/features/*/resident.tsx')

const residents = Object.entries(found).map(([file, load]) => ({ file, Resident: lazyUnit(load) }))

export const Residents = () =>
  residents.map(({ file, Resident }) => (
    <ErrorBoundary key={file} fallback={() => null}>
      <Suspense>
        <Resident />
      </Suspense>
    </ErrorBoundary>
  ))

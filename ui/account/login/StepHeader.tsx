import type { ReactNode } from 'react'
import { Typography } from '../../kit/components/Typography'

/** What a step of the login asks for. */
export const StepHeader = ({ title, children }: { title: ReactNode; children?: ReactNode }) => (
  <header className="mb-6 flex flex-col gap-1.5 text-center">
    <Typography variant="h6" component="h1" fontWeight="bold">
      {title}
    </Typography>
    {children && (
      <Typography variant="body2" component="div" color="textSecondary" className="text-balance">
        {children}
      </Typography>
    )}
  </header>
)

/*
 * Shows the theme's colours and shadows twice, side by side, under a light and a dark ancestor.
 * Both halves draw the same samples from the same class lists; just the class of the wrapper
 * differs, so a difference between them comes from the stylesheet and not from this code.
 */
import { Typography } from '../kit/components/Typography'

// Whole class names, so that the stylesheet is built with them.
const GROUPS: Record<string, string> = {
  'Background Primary:': 'bg-primary bg-primary-light bg-primary-ultraLight bg-primary-dark bg-primary-ultraDark',
  'Background Info:': 'bg-info bg-info-light bg-info-dark bg-info-veryLight bg-info-contrastText',
  'Background Success:': 'bg-success bg-success-light bg-success-dark bg-success-veryLight bg-success-contrastText',
  'Background Warning:': 'bg-warning bg-warning-light bg-warning-dark bg-warning-veryLight bg-warning-contrastText',
  'Background Error:': 'bg-error bg-error-light bg-error-dark bg-error-veryLight bg-error-contrastText',
  'Primary Swatch:':
    'bg-swatch-1 bg-swatch-2 bg-swatch-3 bg-swatch-4 bg-swatch-5 bg-swatch-6 bg-swatch-7 bg-swatch-8 bg-swatch-9 bg-swatch-10 bg-swatch-11 bg-swatch-12',
  'Typography:': 'bg-typo-primary bg-typo-secondary bg-typo-hint bg-typo-disabled',
  'Blue Swatches':
    'bg-blueSwatch-1 bg-blueSwatch-2 bg-blueSwatch-3 bg-blueSwatch-4 bg-blueSwatch-5 bg-blueSwatch-6 bg-blueSwatch-7 bg-blueSwatch-8 bg-blueSwatch-9 bg-blueSwatch-10 bg-blueSwatch-11 bg-blueSwatch-12',
  'Box Shadows':
    'shadow-1 shadow-2 shadow-3 shadow-4 shadow-5 shadow-6 shadow-7 shadow-8 shadow-9 shadow-10 shadow-11 shadow-12 shadow-13 shadow-14 shadow-15 shadow-16 shadow-17 shadow-18 shadow-19 shadow-20 shadow-21 shadow-22 shadow-23 shadow-24 shadow-message',
}

/**
 * Splits each list at single spaces, and each name serves three times: as the key, as the class of
 * the square and as the text beside it. A doubled space would yield an empty name, and a name
 * repeated within a group would clash as a key. The square has a background of its own because a
 * shadow class such as 'shadow-1' brings no fill.
 */
const Samples = ({ mode }: { mode: string }) => (
  <div className="flex-1 bg-background p-4">
    <Typography variant="h6">Color Palettes {mode}</Typography>
    {Object.entries(GROUPS).map(([title, classes]) => (
      <div key={title} className="my-4">
        <Typography variant="body3">{title}</Typography>
        <div className="mt-2 flex flex-wrap gap-3">
          {classes.split(' ').map((name) => (
            <div key={name} className="flex w-56 items-center gap-3">
              <span className={`size-10 shrink-0 rounded-lg bg-background-backgroundPaper ${name}`} />
              <Typography variant="subtitle2" component="span" className="select-all">
                {name}
              </Typography>
            </div>
          ))}
        </div>
      </div>
    ))}
  </div>
)

/**
 * The direction is fixed to left-to-right, as class names are Latin text even when the page's
 * language is written from the right.
 */
export default function Palette() {
  return (
    <div dir="ltr" className="flex flex-wrap gap-4">
      <div className="light flex flex-1 text-typo-primary">
        <Samples mode="(Light Mode)" />
      </div>
      <div className="dark flex flex-1 text-typo-primary">
        <Samples mode="(Dark Mode)" />
      </div>
    </div>
  )
}

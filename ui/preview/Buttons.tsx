/*
 * Shows the button in five variants, each in a section of its own with all the colors, the busy
 * and disabled states and the smaller sizes, and then a card with an action. It keeps no state,
 * and the only press handler passed here writes to the console.
 */
import { Button } from '../kit/components/Button'
import { Card } from '../kit/components/Card'
import { Section } from './Preview'

/**
 * Each entry is also a React key, so none may stand twice. One that starts with '#' is labelled
 * 'custom color' instead of by its value.
 */
const COLORS = ['primary', 'error', 'secondary', 'success', 'warning', 'info', '#000000']

export default function Buttons() {
  return (
    <>
      {(['contained', 'tonal', 'elevated', 'outlined', 'text'] as const).map((variant) => (
        <Section key={variant} title={variant[0]!.toUpperCase() + variant.slice(1)}>
          <div className="flex flex-wrap items-center gap-3">
            {COLORS.map((color) => (
              <Button key={color} size="large" variant={variant} color={color}>
                {color.startsWith('#') ? 'custom color' : color}
              </Button>
            ))}
            <Button size="large" variant={variant} isBusy>
              busy
            </Button>
            <Button size="large" variant={variant} disabled>
              disabled
            </Button>
            <Button variant={variant}>medium</Button>
            <Button size="small" variant={variant}>
              small
            </Button>
          </div>
        </Section>
      ))}
      <Section title="Cards">
        <Card
          style={{ width: 300 }}
          title="Card Title"
          description="Card Description"
          actions={<Button onPress={() => console.log('pressed')}>Click me</Button>}
        />
      </Section>
    </>
  )
}

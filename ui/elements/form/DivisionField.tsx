import { useQueries, useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import { fullLoadDialog, useLoadStatus } from '../../../app/history/load-status'
import type { UiPeer } from '../../../app/peers/peer'
import { type CountryDivision, type CountryDivisionType, SharedDB } from '../../../app/storage/shared'
import { commaText } from '../../../app/texts'
import { FieldFrame, useField } from '../../kit/components/fields/field'
import { Select } from '../../kit/components/fields/Select'
import { type FieldValue, readDisplay, readList } from './element'
import type { AnswerProps } from './FormField'
import { useFormPlace } from './place'

const DIVISIONS = 'country-divisions'
/** The country that is asked about. */
const COUNTRY = 103
const LEVELS: readonly (readonly CountryDivisionType[])[] = [[1], [2], [3], [4, 5], [6]]

/** The chosen division of each level, from the country down. */
const readPath = (value: FieldValue): (number | null)[] => {
  const ids = readList(value).map((id) => (id === null || id === '' ? null : Number(id)))
  return ids.length > 0 ? ids : [COUNTRY]
}

const fetched = new Set<string>()

/** They come with the history of a form that asks for them. One that was loaded before it did is loaded once more. */
export async function fetchDivisions(peer: UiPeer): Promise<void> {
  if (fetched.has(peer.key)) return
  fetched.add(peer.key)
  if ((await SharedDB.getCountryDivisionData(COUNTRY)).length === 0) fullLoadDialog(peer)
}

/** What was read before they came is read again. */
function useIsArriving(): boolean {
  return useLoadStatus(useFormPlace().peer)?.isLoading ?? false
}

function useFetching(isMissing: boolean): void {
  const { peer } = useFormPlace()
  useEffect(() => {
    if (isMissing && peer) fetchDivisions(peer).catch((error) => console.warn('The places could not be loaded', error))
  }, [isMissing, peer])
}

/** Province, township and so on: each choice decides what the next one offers. */
export function DivisionField({
  element,
  value,
  onChange,
  onLack,
  ...props
}: AnswerProps & { onLack?: ((isLacking: boolean) => void) | undefined }) {
  const intl = useIntl()
  const { frame } = useField({ ...props, value })
  const path = readPath(value)
  const display = readDisplay(element)
  const asked = [false, true, display.township, display.district || display.city, display.village]
  const isArriving = useIsArriving()
  const lists = useQueries({
    queries: LEVELS.map((_, level) => {
      const parent = level === 0 ? null : path[level - 1]
      return {
        queryKey: [DIVISIONS, parent, level, isArriving],
        queryFn: async () => (await Promise.all(LEVELS[level]!.map((type) => SharedDB.getCountryDivisionData(parent, type)))).flat(),
        enabled: Boolean(asked[level] && parent),
        staleTime: 0,
      }
    }),
  })
  useFetching(!isArriving && lists[1]?.data?.length === 0)
  const optionsOf = (level: number): readonly CountryDivision[] =>
    [...(lists[level]?.data ?? [])].sort((a, b) => a.value.localeCompare(b.value, intl.locale))
  const nameOf = (type: number) => intl.formatMessage({ id: `form.countryDivisionTypes.${type}` })
  // Districts and cities stand beside each other: villages lie under both. The label names what is asked for.
  const isNamed = (type: number) => (type === 4 ? display.district : type === 5 ? display.city : true)
  const isLacking = (level: number) =>
    Boolean(props.required && asked[level] && path[level - 1] && !path[level] && optionsOf(level).length > 0)
  const lacksOne = [1, 2, 3, 4].some(isLacking)
  // biome-ignore lint/correctness/useExhaustiveDependencies: told when it changes, whoever listens
  useEffect(() => onLack?.(lacksOne), [lacksOne])

  return (
    <FieldFrame {...frame}>
      <div className="grid gap-x-3 rounded-xl border border-dividerBorder px-4 pt-4 tablet:grid-cols-2">
        {[1, 2, 3, 4].map(
          (level) =>
            asked[level] && (
              <Select<number>
                key={level}
                label={LEVELS[level]!.filter(isNamed).map(nameOf).join(' / ')}
                value={path[level] ?? null}
                onChange={(id) => onChange(JSON.stringify([...path.slice(0, level), ...(id === null ? [] : [id])]))}
                options={optionsOf(level).map(({ id, value: label, type }) => ({
                  id,
                  label,
                  ...(LEVELS[level]!.length > 1 && { description: nameOf(type) }),
                }))}
                isBusy={lists[level]?.isLoading || (isArriving && optionsOf(level).length === 0 && Boolean(path[level - 1]))}
                emptyText={intl.formatMessage({ id: 'form.noOption' })}
                disabled={props.disabled || !path[level - 1]}
                error={isLacking(level) ? intl.formatMessage({ id: 'formValidation.isRequired' }) : null}
                showError={props.showError ?? false}
                testId={`${props.testId}-${level}`}
              />
            ),
        )}
      </div>
    </FieldFrame>
  )
}

/** The names of a stored answer, from the province down. */
export function DivisionNames({ value }: { value: string }) {
  const isArriving = useIsArriving()
  const { data } = useQuery({
    queryKey: [DIVISIONS, 'names', value, isArriving],
    queryFn: () => divisionNames(value),
    staleTime: 0,
  })
  const isAnswered = idsIn(value).length > 0
  useFetching(!isArriving && isAnswered && data?.length === 0)
  // A device that doesn't know the places yet doesn't say that nothing was answered.
  return data?.length ? commaText(data) : isAnswered ? '…' : '-'
}

const idsIn = (value: string): number[] => readList(value).slice(1, 5).map(Number).filter(Boolean)

export async function divisionNames(value: string): Promise<string[]> {
  const divisions = await Promise.all(idsIn(value).map((id) => SharedDB.getSingleDivision(id)))
  return divisions.flatMap((division) => (division ? [division.value] : []))
}

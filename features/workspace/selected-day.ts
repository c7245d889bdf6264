import { createValue, useStore } from '../../app/state'

/** Any moment of the day that the whole page is about. Opening the page chooses today. */
const store = createValue(Date.now())

export const useSelectedDay = (): number => useStore(store)
export const selectDay = store.set
/** Whether the chosen day began at that moment. */
export const isSelected = (start: number): boolean => new Date(store.getState()).setHours(0, 0, 0, 0) === start

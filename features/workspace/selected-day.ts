import { createStore, useStore } from '../../app/state'

/** Any moment of the day that the whole page is about. Opening the page chooses today. */
const store = createStore<number, { type: 'SELECT'; time: number }>({ initial: Date.now(), reduce: (_, { time }) => time })

export const useSelectedDay = (): number => useStore(store)
export const selectDay = (time: number): void => store.dispatch({ type: 'SELECT', time })

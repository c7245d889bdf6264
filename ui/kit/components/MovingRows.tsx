import { Component, type RefObject } from 'react'
import { noteRows } from '../page/moving-rows'

interface Props {
  /** What holds the rows, and nothing else. */
  list: RefObject<Element | null>
  /** Changes whenever they may come to stand elsewhere. */
  rows: unknown
}

/** Stands beside rows that move by themselves: who presses before he can have seen it meets the row that was there. */
export class MovingRows extends Component<Props> {
  // React has no hook for the moment right before it draws.
  override getSnapshotBeforeUpdate({ rows }: Props): null {
    if (rows !== this.props.rows && this.props.list.current) noteRows(this.props.list.current)
    return null
  }
  override componentDidUpdate(): void {}
  override render(): null {
    return null
  }
}

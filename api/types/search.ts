/** One record of a collection that the service keeps, such as a calendar's occasions. */
export interface JsCollectionItem {
  id: number
  value: string | null
  parentId: number | null
  type: number | null
}

export interface JsCount {
  count: number
}

export interface DatasetDetailRequest {
  datasetId: string
  generation: number
}

/**
 * Keeps a late answer about one dataset from showing up under another. `begin` before a request, and commit its answer
 * only while `isCurrent`: any later request or selection retires it.
 */
export class DatasetDetailRequestFence {
  #generation = 0
  #selectedId = ''

  /** The empty text selects none. */
  select(datasetId: string): void {
    this.#generation++
    this.#selectedId = datasetId
  }

  begin(datasetId: string): DatasetDetailRequest {
    this.#generation++
    return { datasetId, generation: this.#generation }
  }

  isCurrent({ datasetId, generation }: DatasetDetailRequest): boolean {
    return datasetId === this.#selectedId && generation === this.#generation
  }
}

import { asRecord } from '../records/record'
import { ApiError, type JsonObject } from './apiError'

/** Reads how a job stands. One that the backend no longer knows, as after a restart, has failed: nothing more comes of it. */
export async function readJob(read: (id: string) => Promise<unknown>, id: string): Promise<JsonObject> {
  try {
    return asRecord(await read(id))
  } catch (error) {
    if (!(error instanceof ApiError) || error.status !== 404) throw error
    return { id, status: 'failed', error }
  }
}

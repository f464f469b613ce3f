import { isRecord } from '../../shared/api'
import { asRecord, firstPresent, str } from '../../shared/records/record'

/** Who is signed in to the cloud. */
export interface CloudIdentity {
  /** The text that names the account; "" while nobody is signed in. */
  account: string
  userId: string
}

export const NOBODY: CloudIdentity = { account: '', userId: '' }

export function readCloudIdentity(session: unknown): CloudIdentity {
  const { authenticated, user: rawUser, account } = asRecord(session)
  if (authenticated !== true) return NOBODY
  const user = isRecord(rawUser) ? rawUser : {}
  const userId = str(firstPresent(user, 'id', 'user_id', 'userId'), '')
  const email = str(user.email, '')
  // An account without an address and an id is none, whatever else it is called.
  if (!email && !userId) return NOBODY
  return { account: email || str(user.account, '') || str(account, '') || userId, userId }
}

/*
 * Loads the remote sessions, shows a placeholder with a retry until they are ready, then lists
 * them and opens the details of the chosen one beneath.
 */
import { useState } from 'react'
import { api } from '../../shared/api'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import { remoteSessionList } from '../../shared/remoteSession'
import { SessionRecordDetailSection } from './SessionRecordDetailSection'
import { SessionRecordListSection } from './SessionRecordListSection'
import '../../styles/sessionRecords.css'

/** Who has driven the arm from afar, and how each visit ended. */
export function SessionRecordsPage() {
  const t = useT()
  const { status, data, error, reload } = useResource(api.getRemoteTeleopSessions, [])
  // An id rather than a record, so the details come from the current list; an id that is not in it
  // shows none.
  const [detailId, setDetailId] = useState<string | null>(null)
  // Stays below the hooks, which React needs in the same order on each render.
  if (status !== 'ready') return <ScreenPlaceholder title={t('remote.sessions.title')} error={error} onRetry={reload} />

  const sessions = remoteSessionList(data)
  const detail = sessions.find(({ session_id }) => session_id === detailId)
  return (
    <>
      <h1 className="visually-hidden">{t('remote.sessions.title')}</h1>
      <SessionRecordListSection sessions={sessions} onShowDetail={setDetailId} />
      {detail && <SessionRecordDetailSection session={detail} onClose={() => setDetailId(null)} />}
    </>
  )
}

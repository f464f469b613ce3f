/*
 * Shows the session history as a table narrowed by a search text and an end reason, both kept here
 * as local state. Each render runs the full list through filterSessions and turns every remaining
 * session into display texts with sessionTexts, so the count chip and the rows agree. The reason
 * choices and their counts come from the unfiltered list and therefore stay put while the user
 * types. Opening a record is left to the caller, which gets only the session id.
 */
import { Search } from 'lucide-react'
import { useState } from 'react'
import type { RemoteTeleopSession } from '../../shared/api'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { EmptyState } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { filterSessions, type ReasonFilter, reasonFilterOptions, sessionTexts } from './sessionRecords'

interface SessionRecordListSectionProps {
  /**
   * Has to be the unfiltered history: its length tells "no sessions yet" apart from "nothing
   * matches the filters" in the empty state.
   */
  sessions: readonly RemoteTeleopSession[]
  /**
   * Receives session_id, not the id in the first column. The two can differ, as for a session
   * 'lost' that a search finds by its edge id 'room-ABC'.
   */
  onShowDetail: (sessionId: string) => void
}

export function SessionRecordListSection({ sessions, onShowDetail }: SessionRecordListSectionProps) {
  const t = useT()
  const [search, setSearch] = useState('')
  // Holds the value of the chosen option as it is. 'all' and 'error' are the two fixed options;
  // any other value is a reason token from reasonFilterOptions.
  const [reason, setReason] = useState<ReasonFilter>('all')
  // Derived on each render instead of being stored, so it cannot fall behind the sessions or the
  // filters. The order of the sessions is kept.
  const shown = filterSessions(sessions, search, reason)
  return (
    <PanelCard className="session-list">
      <CardHeader eyebrow="SESSION HISTORY" title={t('remote.sessions.title2')}>
        <span className="project-chip">{t('remote.session.count', { count: shown.length })}</span>
      </CardHeader>
      <div className="session-list__filters">
        <label className="session-list__search">
          <Search aria-hidden />
          <input
            type="search"
            value={search}
            placeholder={t('remote.sessions.searchFull')}
            aria-label={t('remote.sessions.searchFull')}
            autoComplete="off"
            spellCheck={false}
            onChange={(event) => setSearch(event.currentTarget.value)}
          />
        </label>
        <select
          value={reason}
          aria-label={t('remote.sessions.field.reason')}
          onChange={(event) => setReason(event.currentTarget.value)}
        >
          <option value="all">{t('remote.sessions.reason.all')}</option>
          <option value="error">{t('remote.sessions.reason.error')}</option>
          {reasonFilterOptions(sessions, t).map(({ value, label, count }) => (
            <option key={value} value={value}>{`${label} (${count})`}</option>
          ))}
        </select>
      </div>
      {shown.length === 0 ? (
        <EmptyState title={t(sessions.length === 0 ? 'remote.sessions.empty' : 'common.empty')} />
      ) : (
        <table>
          <thead>
            <tr>
              <th>{t('remote.sessions.field.sessionId')}</th>
              <th>{t('remote.sessions.column.operatorMode')}</th>
              <th>{t('remote.sessions.column.times')}</th>
              <th>{t('remote.sessions.field.duration')}</th>
              <th>{t('remote.sessions.field.reason')}</th>
              <th>{t('remote.sessions.field.status')}</th>
              <th>
                <span className="visually-hidden">{t('remote.sessions.detail')}</span>
              </th>
            </tr>
          </thead>
          <tbody>
            {shown.map((session) => {
              // Absent values have already become '—' here, so the cells need no checks of their
              // own.
              const texts = sessionTexts(session, t)
              return (
                <tr key={session.session_id}>
                  <td className="session-list__id" title={texts.id}>
                    {texts.id}
                  </td>
                  <td>
                    <strong>{texts.operator}</strong>
                    <small>{texts.method}</small>
                  </td>
                  <td className="session-list__times">
                    {texts.started}
                    <small>{texts.ended}</small>
                  </td>
                  <td>{texts.duration}</td>
                  <td>{texts.reason}</td>
                  <td>
                    <span className="status-badge" data-tone={texts.tone}>
                      {texts.status}
                    </span>
                  </td>
                  <td>
                    <Button variant="secondary" compact onClick={() => onShowDetail(session.session_id)}>
                      {t('remote.sessions.detail')}
                    </Button>
                  </td>
                </tr>
              )
            })}
          </tbody>
        </table>
      )}
    </PanelCard>
  )
}

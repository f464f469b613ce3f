/*
 * Lists recent remote sessions from rows that are already worded, with a link to the full list.
 * Null rows and an empty list are different cases: null brings the placeholder with its error and
 * retry, an empty list says that there were no sessions.
 */
import { useT } from '../../shared/i18n'
import { CardHeader } from '../../shared/kit/CardHeader'
import { PanelCard } from '../../shared/kit/PanelCard'
import { ScreenPlaceholder } from '../../shared/kit/ScreenPlaceholder'
import type { RecentSessionRow } from './remoteOverviewViewModel'

interface RemoteRecentSessionsCardProps {
  /** Null until they have been read. */
  rows: RecentSessionRow[] | null
  /**
   * Reaches the screen only while `rows` is null. Once a list is there, even an empty one, an
   * error is not shown here.
   */
  error: string
  onRetry: () => void
}

export function RemoteRecentSessionsCard({ rows, error, onRetry }: RemoteRecentSessionsCardProps) {
  const t = useT()
  return (
    <PanelCard>
      <CardHeader eyebrow="RECENT SESSION" title={t('remote.overview.recent')}>
        <a href="#/sessions">{t('remote.overview.viewAll')}</a>
      </CardHeader>
      {!rows ? (
        <ScreenPlaceholder part title={t('remote.overview.recent')} error={error} onRetry={onRetry} />
      ) : rows.length === 0 ? (
        <p>{t('remote.sessions.empty')}</p>
      ) : (
        <ul className="workspace-remote-sessions">
          {rows.map(({ key, sessionId, operator, when, statusLabel, tone }) => (
            <li key={key}>
              <div>
                <code>{sessionId}</code>
                <strong>{operator}</strong>
                <small>{when}</small>
              </div>
              <span className="status-badge" data-tone={tone}>
                {statusLabel}
              </span>
            </li>
          ))}
        </ul>
      )}
    </PanelCard>
  )
}

/*
 * Shows the cells of the running session, a notice that somebody is awaited, or a line that there
 * is no session. The cells take precedence, so waiting matters only while they are null.
 */
import { useT } from '../../shared/i18n'
import { CardHeader } from '../../shared/kit/CardHeader'
import { EmptyState } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { RemoteSessionCell } from './remoteSessionViewModel'

interface RemoteSessionSectionProps {
  /** Null while nobody is there. */
  cells: RemoteSessionCell[] | null
  waiting: boolean
}

/** Who is at the arm. The bar above ends it. */
export function RemoteSessionSection({ cells, waiting }: RemoteSessionSectionProps) {
  const t = useT()
  // An empty array still counts as a session and draws an empty list. The labels serve as keys and
  // so must differ from each other; a cell without a sub text gets no second line.
  return (
    <PanelCard className="remote-session">
      <CardHeader eyebrow="CONTROL SESSION" title={t('remote.session.title')} />
      {cells ? (
        <dl className="remote-session__cells">
          {cells.map(({ label, main, sub }) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd className="remote-session__main">{main}</dd>
              {sub && (
                <dd>
                  <small>{sub}</small>
                </dd>
              )}
            </div>
          ))}
        </dl>
      ) : waiting ? (
        <EmptyState title={t('remote.session.waitTitle')} message={t('remote.session.waitBody')} />
      ) : (
        <p className="remote-teleop__empty">{t('remote.session.empty')}</p>
      )}
    </PanelCard>
  )
}

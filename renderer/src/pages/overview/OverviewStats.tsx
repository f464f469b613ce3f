/*
 * Shows three tiles with the number of projects, datasets and models, or the word for unknown as
 * long as there are no counts.
 */
import { Box, Database, Folder } from 'lucide-react'
import { useT } from '../../shared/i18n'
import type { OverviewStatsViewModel } from './overviewDashboardViewModel'

/**
 * Each key both names a field of the stats and completes a translation key, so the three must stay
 * in step. A count of 0 is shown as 0; only missing stats read as unknown.
 */
const TILES = [
  { key: 'projects', Icon: Folder },
  { key: 'datasets', Icon: Database },
  { key: 'models', Icon: Box },
] as const

export function OverviewStats({ stats }: { stats: OverviewStatsViewModel | null }) {
  const t = useT()
  return (
    <dl className="overview-stats">
      {TILES.map(({ key, Icon }) => (
        <div key={key} className="panel-card overview-stats__tile">
          <dt>
            <Icon aria-hidden />
            {t(`overview.stat.${key}`)}
          </dt>
          <dd>{stats?.[key] ?? t('common.unknown')}</dd>
        </div>
      ))}
    </dl>
  )
}

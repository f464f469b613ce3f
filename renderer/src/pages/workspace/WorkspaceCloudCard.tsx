/*
 * Shows two cloud rows, the recent training and the run, each with its line and a link taken from
 * the view model.
 */
import { useT } from '../../shared/i18n'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { WorkspaceCloudCardViewModel } from './workspaceDashboardViewModel'

export function WorkspaceCloudCard({ cloud }: { cloud: WorkspaceCloudCardViewModel }) {
  const t = useT()
  // The label serves as React key as well, so the two translations must differ. It also goes into
  // the `aria-label`, because both links show the same visible text.
  const rows = [
    { label: t('workspace.cloud.recentTrain'), line: cloud.trainLine, href: cloud.trainHref },
    { label: t('workspace.cloud.run'), line: cloud.runLine, href: cloud.runHref },
  ]
  return (
    <PanelCard className="workspace-cloud">
      <h2>{t('workspace.cloud')}</h2>
      {rows.map(({ label, line, href }) => (
        <div key={label} className="workspace-cloud__row">
          <div>
            <strong>{label}</strong>
            <p className="clamped" title={line}>
              {line}
            </p>
          </div>
          <a
            className="button"
            data-variant="secondary"
            href={href}
            aria-label={`${t('workspace.cloud.view')}: ${label}`}
          >
            {t('workspace.cloud.view')}
          </a>
        </div>
      ))}
    </PanelCard>
  )
}

/*
 * Lists the project's assets as label and value pairs that the view model has already worded.
 */
import { useT } from '../../shared/i18n'
import { PanelCard } from '../../shared/kit/PanelCard'
import type { WorkspaceAssetsViewModel } from './workspaceDashboardViewModel'

/**
 * An item without `meta` gets no small line. The text may be cut off by its `clamped` style, so
 * `title` repeats it in full.
 */
export function WorkspaceAssetsSection({ assets }: { assets: WorkspaceAssetsViewModel }) {
  const t = useT()
  return (
    <PanelCard className="workspace-assets">
      <h2>{t('workspace.assets')}</h2>
      <dl>
        {assets.items.map(({ key, label, value, meta }) => (
          <div key={key}>
            <dt>{label}</dt>
            <dd>
              <strong>{value}</strong>
              {meta && (
                <small className="clamped" title={meta}>
                  {meta}
                </small>
              )}
            </dd>
          </div>
        ))}
      </dl>
    </PanelCard>
  )
}

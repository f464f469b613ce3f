import { useT } from '../../shared/i18n'
import type { RunPageData } from './runPageData'
import { runMediaStatusBadges, runPreviewCameraBadges, secondaryCameraLabel } from './runPreviewViewModel'

/** How the cameras are, as long as there is no run to ask about. */
export function RunIdleDiagnostics({ data }: { data: RunPageData }) {
  const t = useT()
  const label = secondaryCameraLabel(data.setup, t)
  const media = [data.frontMediaStatus, data.sideMediaStatus]
  const groups = [
    [t('run.preview.cameras'), runPreviewCameraBadges(data.setup, t)],
    [t('run.preview.mediaStatusGroup'), media.flatMap((status) => runMediaStatusBadges(status, label, t))],
  ] as const
  return (
    <details className="run-diagnostics">
      <summary>{t('run.detail.diagnostics')}</summary>
      {groups
        .filter(([, badges]) => badges.length > 0)
        .map(([name, badges]) => (
          <dl key={name} aria-label={name}>
            {badges.map((badge) => (
              <div key={badge.key}>
                <dt>{badge.label}</dt>
                <dd>{badge.value}</dd>
              </div>
            ))}
          </dl>
        ))}
    </details>
  )
}

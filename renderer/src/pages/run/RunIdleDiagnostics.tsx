/*
 * Lists camera badges from the setup and media status badges for the front and side video, in a
 * fold. The statuses come from two separate requests, and both results are merged into one group.
 */
import { api } from '../../shared/api'
import { useResource } from '../../shared/hooks/useResource'
import { useT } from '../../shared/i18n'
import { asRecord, type JsonObject } from '../../shared/records/record'
import { runMediaStatusBadges, runPreviewCameraBadges, secondaryCameraLabel } from './runPreviewViewModel'

/** How the cameras are, as long as there is no run to ask about. */
export function RunIdleDiagnostics({ setup }: { setup: JsonObject }) {
  const t = useT()
  const label = secondaryCameraLabel(setup, t)
  // Each video has its own request, so a missing answer for one does not hold back the badges of
  // the other.
  const front = useResource(() => api.getMediaVideoStatus('front'), []).data
  const side = useResource(() => api.getMediaVideoStatus('side'), []).data
  // Front comes before side in the merged group, and asRecord lets a status that has not arrived
  // pass through the same badge function.
  const groups = [
    [t('run.preview.cameras'), runPreviewCameraBadges(setup, t)],
    [
      t('run.preview.mediaStatusGroup'),
      [front, side].flatMap((status) => runMediaStatusBadges(asRecord(status), label, t)),
    ],
  ] as const
  // A group without badges is left out together with its list, while the fold itself stays. The
  // group names serve as keys and must differ.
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

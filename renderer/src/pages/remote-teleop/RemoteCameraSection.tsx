/*
 * Lists the outgoing camera streams, each with a good or bad badge. When there are none, a single
 * sentence takes their place, chosen by whether the setup still has a camera role without a
 * camera.
 */
import { Video, VideoOff } from 'lucide-react'
import { unboundCameraRoles } from '../../shared/device/cameraLiveness'
import type { SetupRecord } from '../../shared/device/setup'
import { useT } from '../../shared/i18n'
import { CardHeader } from '../../shared/kit/CardHeader'
import { PanelCard } from '../../shared/kit/PanelCard'
import { asRecord, str } from '../../shared/records/record'

interface RemoteCameraSectionProps {
  /** The streams that leave this computer, as the backend lists them. */
  streams: readonly unknown[]
  /**
   * Needed only to choose the sentence for an empty list.
   */
  setup: SetupRecord
}

/** Which pictures the remote operator gets. They are not shown here too: that would cost him some of them. */
export function RemoteCameraSection({ streams, setup }: RemoteCameraSectionProps) {
  const t = useT()
  // Has no effect once a stream is listed, even if another role is still unbound.
  const isUnbound = unboundCameraRoles(setup).length > 0
  return (
    <PanelCard className="remote-camera">
      <CardHeader eyebrow="CAMERA STREAMS" title={t('remote.camera.title')} />
      {streams.length === 0 ? (
        <p className="remote-teleop__empty">{t(isUnbound ? 'remote.status.noCamera' : 'remote.status.placeholder')}</p>
      ) : (
        <ul className="remote-camera__streams">
          {streams.map(asRecord).map(({ session_id, state }, index) => {
            // Only this one state counts as bad; a record with another state, or with none, gets
            // the good badge.
            const failed = state === 'failed'
            // Without a session_id the key comes from the position, starting at camera-0, while
            // the number shown starts at 1 and follows the order of the list.
            return (
              <li key={str(session_id, `camera-${index}`)}>
                {failed ? <VideoOff aria-hidden /> : <Video aria-hidden />}
                <strong>{`${t('remote.camera.title')} ${index + 1}`}</strong>
                <span className="status-badge" data-tone={failed ? 'bad' : 'good'}>
                  {t(failed ? 'remote.camera.streamBad' : 'remote.camera.streamOk')}
                </span>
                <small>{t('remote.camera.placeholder')}</small>
              </li>
            )
          })}
        </ul>
      )}
    </PanelCard>
  )
}

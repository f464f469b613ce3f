/*
 * Shows one remote teleoperation session in a wide dialog, with a header, its facts, a timeline
 * and folded diagnostics. Nothing is fetched or stored here: sessionTexts and buildTimeline turn
 * the session into display texts, and DetailGrid lays out the pairs of label and value.
 */
import type { RemoteTeleopSession } from '../../shared/api'
import { useT } from '../../shared/i18n'
import { Modal } from '../../shared/kit/Modal'
import { sessionTexts } from './sessionRecords'
import { buildTimeline } from './sessionTimeline'

/**
 * There is no flag for open or closed. The dialog is there as long as the component is rendered,
 * so the caller has to stop rendering it in onClose.
 */
interface SessionRecordDetailSectionProps {
  session: RemoteTeleopSession
  onClose: () => void
}

export function SessionRecordDetailSection({ session, onClose }: SessionRecordDetailSectionProps) {
  const t = useT()
  // Serves both the header and the facts. The robot type and the device id are shown as the
  // session has them and do not pass through here.
  const texts = sessionTexts(session, t)
  // The custom header has to place the close button and put titleId on its heading itself. The
  // device block appears only when the session has a robot type. The diagnostics id is built from
  // the last six characters of the session id, so one ending in 123456 gives DIAG-123456, and a
  // shorter id is used whole.
  return (
    <Modal
      title={t('remote.sessions.detailTitle')}
      size="wide"
      className="session-detail"
      onClose={onClose}
      renderHeader={(titleId, closeButton) => (
        <div className="dialog__header">
          {closeButton}
          <small className="card-header__eyebrow">{t('remote.sessions.eyebrow')}</small>
          <h2 id={titleId}>{t('remote.sessions.detailTitle')}</h2>
          <p>
            <code>{texts.id}</code>
            <span className="status-badge" data-tone={texts.tone}>
              {texts.status}
            </span>
          </p>
        </div>
      )}
    >
      <div className="session-detail__facts">
        <section>
          <h3>{t('remote.sessions.basic')}</h3>
          <DetailGrid
            rows={[
              { label: t('remote.session.operator'), value: texts.operator },
              { label: t('remote.session.controlMethod'), value: texts.method },
              { label: t('remote.sessions.field.start'), value: texts.started },
              { label: t('remote.sessions.field.end'), value: texts.ended },
              { label: t('remote.sessions.field.duration'), value: texts.duration },
              { label: t('remote.sessions.field.reason'), value: texts.reason },
            ]}
          />
          {session.robot_type && (
            <>
              <h3>{t('remote.sessions.device')}</h3>
              <DetailGrid
                rows={[{ label: t('remote.sessions.field.device'), value: session.robot_type, isCode: true }]}
              />
            </>
          )}
        </section>
        <section>
          <h3>{t('remote.sessions.timeline')}</h3>
          <ol className="session-timeline">
            {buildTimeline(session, t).map(({ key, time, title, description, isError }) => (
              <li key={key} data-error={isError}>
                <small>{time}</small>
                <strong>{title}</strong>
                {description && <span>{description}</span>}
              </li>
            ))}
          </ol>
        </section>
      </div>
      <details>
        <summary>{t('remote.sessions.diagnostics')}</summary>
        <DetailGrid
          rows={[
            { label: t('remote.sessions.diag.id'), value: `DIAG-${session.session_id.slice(-6)}`, isCode: true },
            { label: t('remote.sessions.diag.device'), value: session.device_id, isCode: true },
          ]}
        />
      </details>
    </Modal>
  )
}

/**
 * The labels double as React keys, so they must differ within one grid. Rows keep the order they
 * are given in, and a row with an empty value still shows its label. Setting isCode wraps the
 * value in a code element, as is done here for ids and the robot type.
 */
function DetailGrid({ rows }: { rows: { label: string; value: string; isCode?: boolean }[] }) {
  return (
    <dl className="session-detail__grid">
      {rows.map(({ label, value, isCode }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd>{isCode ? <code>{value}</code> : value}</dd>
        </div>
      ))}
    </dl>
  )
}

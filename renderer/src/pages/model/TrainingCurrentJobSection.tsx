/*
 * Draws the card of the training that is at work or was picked from the history. Without a view
 * model it shows a skeleton while loading, and after that an idle card that names the obstacle or
 * says that all is ready. Texts, figures and notices come finished in the view model, and presses
 * go out through the callbacks. The one state kept here is whether the loss chart is open.
 */
import { ChevronRight, Download, FileText, RefreshCw, Rocket } from 'lucide-react'
import { useState } from 'react'
import { useT } from '../../shared/i18n'
import { Button, IconButton } from '../../shared/kit/Button'
import { CardHeader } from '../../shared/kit/CardHeader'
import { Notice } from '../../shared/kit/layout'
import { PanelCard } from '../../shared/kit/PanelCard'
import { ProgressBar } from '../../shared/kit/ProgressBar'
import { Skeleton } from '../../shared/kit/Skeleton'
import { TrainingLossChart } from './TrainingLossChart'
import { TrainingStateBadge } from './TrainingStateBadge'
import type { TrainingCurrentJobViewModel } from './trainingCurrentJobViewModel'

interface TrainingCurrentJobSectionProps {
  /** Null while nothing is trained and no former job is looked at. */
  viewModel: TrainingCurrentJobViewModel | null
  /** Whether anything is at work, or could be, is not known yet. */
  loading: boolean
  /** What a training still lacks; else empty. */
  obstacle: string
  /**
   * Steps the form would train with, for the idle card alone. Null when the form has no valid
   * number.
   */
  idleTrainSteps: number | null
  refreshing: boolean
  stopping: boolean
  /**
   * The can flags decide whether a button is there at all; refreshing and stopping merely disable
   * it while its request runs.
   */
  canRefresh: boolean
  canStop: boolean
  onRefresh: () => void
  onRequestStop: () => void
  onOpenLogs: () => void
}

/**
 * The order of the cases matters: a known job is shown even while the lists or the form still
 * load, and the idle card waits until loading is over, so it does not say "ready" too early.
 */
export function TrainingCurrentJobSection(props: TrainingCurrentJobSectionProps) {
  const { viewModel, loading, obstacle, idleTrainSteps } = props
  const t = useT()
  if (viewModel) return <TrainingJobCard {...props} job={viewModel} />
  if (loading) {
    return (
      <PanelCard className="training-job" busy>
        <CardHeader title={t('model.current')} />
        <Skeleton parts={['title', 'text', 'hint', 'control']} />
      </PanelCard>
    )
  }
  // An empty obstacle falls through to the ready text. The bar stands at 0, not indeterminate,
  // because nothing is running.
  return (
    <PanelCard className="training-job">
      <CardHeader title={t('model.current')} />
      <p className="training-job__value">{obstacle || t('model.ready')}</p>
      <p className="training-job__progress">
        <span>
          {idleTrainSteps === null ? t('model.current.stepsUnknown') : t('model.idle.steps', { count: idleTrainSteps })}
        </span>
        <span>{t('model.idle.waiting')}</span>
      </p>
      <ProgressBar label={t('model.current')} percent={0} />
    </PanelCard>
  )
}

/**
 * Downloading again and refreshing the status share onRefresh; canRedownload changes just the look
 * and the label of the button. The three notices are independent and can stand together. The loss
 * part appears as soon as the chart is running, even before its first point. The progress text has
 * a tabIndex of -1, so code can focus it while the Tab key skips it.
 */
function TrainingJobCard({
  job,
  refreshing,
  stopping,
  canRefresh,
  canStop,
  onRefresh,
  onRequestStop,
  onOpenLogs,
}: TrainingCurrentJobSectionProps & { job: TrainingCurrentJobViewModel }) {
  const t = useT()
  return (
    <PanelCard className="training-job">
      <CardHeader title={t('model.current')}>
        <div className="training-job__controls">
          <TrainingStateBadge label={job.statusLabel} tone={job.statusTone} />
          {canRefresh &&
            (job.canRedownload ? (
              <Button variant="secondary" icon={<Download aria-hidden />} disabled={refreshing} onClick={onRefresh}>
                {t('model.training.redownload')}
              </Button>
            ) : (
              <IconButton
                icon={<RefreshCw aria-hidden />}
                label={t('model.training.refreshStatus')}
                disabled={refreshing}
                onClick={onRefresh}
              />
            ))}
          {canStop && (
            <Button variant="danger" disabled={stopping} onClick={onRequestStop}>
              {t('run.stop')}
            </Button>
          )}
          {job.runHref && (
            <a className="button" data-variant="primary" href={job.runHref}>
              <Rocket aria-hidden />
              {t('model.run')}
            </a>
          )}
        </div>
      </CardHeader>
      <div>
        <p className="training-job__value" tabIndex={-1}>
          {job.progressLabel}
        </p>
        <p className="training-job__progress">
          <span>{job.statusLine}</span>
          <span>{job.timingLabel}</span>
        </p>
      </div>
      <ProgressBar label={job.progressLabel} percent={job.progressPercent} indeterminate={job.progressIndeterminate} />
      {job.syncNotice && <Notice>{job.syncNotice}</Notice>}
      {job.errorNotice && <Notice tone="bad">{job.errorNotice}</Notice>}
      {job.downloadCancelledNotice && <Notice>{job.downloadCancelledNotice}</Notice>}
      <dl className="training-job__metrics">
        {(
          [
            ['model.metric.steps', job.stepsLabel],
            ['model.metric.loss', job.lossLabel],
            ['model.metric.speed', job.speedLabel],
          ] as const
        ).map(([label, value]) => (
          <div key={label}>
            <dt>{t(label)}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      {(job.lossChartPoints.length > 0 || job.lossChartRunning) && <LossDisclosure job={job} />}
      <Button variant="secondary" compact icon={<FileText aria-hidden />} onClick={onOpenLogs}>
        {t('model.logs')}
      </Button>
    </PanelCard>
  )
}

/** Opens by itself while the policy learns, and closes when that is over; the operator can differ in between. */
function LossDisclosure({ job }: { job: TrainingCurrentJobViewModel }) {
  const t = useT()
  const running = job.lossChartRunning
  // Keeps the running value the choice was made under, so that a choice counts only for that phase
  // and no effect is needed to reset it.
  const [choice, setChoice] = useState({ running, open: running })
  // Started while running, the state is running true, open true. A click stores open false and the
  // chart closes. When running turns false, the stored phase no longer matches and open follows
  // running, so it is closed; a click now stores running false, open true and shows it again. The
  // choice is not bound to a job: going from one finished job to another keeps the chart as it was
  // while this stays mounted.
  const open = choice.running === running ? choice.open : running
  return (
    <div className="training-job__loss">
      <button type="button" aria-expanded={open} onClick={() => setChoice({ running, open: !open })}>
        <ChevronRight aria-hidden />
        {t('model.loss.chart')}
      </button>
      {open && <TrainingLossChart points={job.lossChartPoints} totalSteps={job.lossChartTotalSteps} hideTitle />}
    </div>
  )
}

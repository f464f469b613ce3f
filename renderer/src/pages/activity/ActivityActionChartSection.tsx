/*
 * Draws the joint curves of one action, with a legend that hides joints and a readout for the
 * marked moment. The outer component only chooses between the empty state and the chart. The chart
 * keeps two things, the hidden joints and the hovered sample, and the view model is built anew
 * from them at each rendering. Pointer movement thus comes back as the marked line, the dots and
 * the readings.
 */
import { useState } from 'react'
import { useT } from '../../shared/i18n'
import { buildActionChartViewModel, hoveredSample } from './actionChartViewModel'
import type { ActionTrajectory } from './actionTrajectory'

interface ActivityActionChartSectionProps {
  /** Null while there is none. */
  trajectory: ActionTrajectory | null
  /** Beside other things, without a head line. */
  compact?: boolean
}

export function ActivityActionChartSection({ trajectory, compact = false }: ActivityActionChartSectionProps) {
  const t = useT()
  // A trajectory without samples or without joints shows the same text as none at all, so the
  // chart below can count on at least one of each.
  if (!trajectory || trajectory.timestamps.length === 0 || trajectory.series.length === 0) {
    return (
      <div className="action-chart action-chart--empty" data-compact={compact}>
        <strong>{t('activity.actions.jointCurves')}</strong>
        <p>{t('activity.actions.chartEmpty')}</p>
      </div>
    )
  }
  // Another action begins with all its joints.
  return <ActionChart key={trajectory.actionId} trajectory={trajectory} compact={compact} />
}

function ActionChart({ trajectory, compact }: { trajectory: ActionTrajectory; compact: boolean }) {
  const t = useT()
  // Lists what is hidden rather than what is visible, so an empty list shows every joint. The key
  // on the action id mounts a new chart for another action, which clears this and the hovered
  // sample.
  const [hidden, setHidden] = useState<readonly number[]>([])
  const [hoverIndex, setHoverIndex] = useState<number | null>(null)
  // The sizes are units of the viewBox, not pixels. The area is stretched to its element without
  // keeping proportions, which is why the strokes are marked as non-scaling.
  const chart = buildActionChartViewModel({ trajectory, hidden, hoverIndex, height: compact ? 92 : 150 })
  const { width, height } = chart

  // Builds a new array either way, since React would not notice a change in place. With joints 1
  // and 3 hidden, toggling 3 leaves [1] and toggling 2 gives [1, 3, 2].
  const toggle = (joint: number) =>
    setHidden(hidden.includes(joint) ? hidden.filter((other) => other !== joint) : [...hidden, joint])

  // With all joints hidden a text takes the place of the area, but the legend stays, as it is the
  // way to bring them back.
  return (
    <div className="action-chart" data-compact={compact}>
      {!compact && (
        <header className="action-chart__head">
          <strong>{t('activity.actions.jointCurves')}</strong>
          <span>{t('activity.actions.frames', { count: trajectory.frameCount })}</span>
        </header>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form. */}
      <div className="action-chart__legend" role="group" aria-label={t('activity.actions.visibleJoints')}>
        {chart.legend.map(({ name, number, visible }) => (
          <button key={number} type="button" data-joint={number} aria-pressed={visible} onClick={() => toggle(number)}>
            {name}
          </button>
        ))}
      </div>
      {chart.lines.length === 0 ? (
        <p className="action-chart__hidden">{t('activity.actions.chartAllHidden')}</p>
      ) : (
        <svg
          className="action-chart__area"
          viewBox={`0 0 ${width} ${height}`}
          preserveAspectRatio="none"
          role="img"
          aria-label={t('activity.actions.chartAria')}
          onPointerMove={({ clientX, currentTarget }) =>
            setHoverIndex(hoveredSample(clientX, currentTarget.getBoundingClientRect(), trajectory.timestamps.length))
          }
          onPointerLeave={() => setHoverIndex(null)}
        >
          <line
            className="action-chart__time"
            vectorEffect="non-scaling-stroke"
            x1={chart.markedX}
            x2={chart.markedX}
            y1={0}
            y2={height}
          />
          {chart.lines.map(({ number, strokes, dot }) => (
            <g key={number} data-joint={number}>
              {strokes.map((points) => (
                <polyline key={points} vectorEffect="non-scaling-stroke" points={points} />
              ))}
              {/* A line without length is round whatever the shape of the area. */}
              {dot && <path vectorEffect="non-scaling-stroke" d={`M${dot.join()}h0`} />}
            </g>
          ))}
        </svg>
      )}
      <p className="action-chart__readout">
        <strong>{t('activity.actions.chartReadout', { time: chart.markedTime })}</strong>
        {chart.lines.map(({ name, number, reading }) => (
          <span key={number}>
            {name}: {reading ?? t('common.unknown')}
          </span>
        ))}
      </p>
    </div>
  )
}

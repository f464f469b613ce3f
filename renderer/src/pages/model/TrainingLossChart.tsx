/*
 * Draws the loss curve as an SVG and lets one point at a time be inspected. Pointer and keys both
 * end in an index into points, from which the caption, the cross, the tip and the slider's values
 * are derived on each render. Without an inspection the caption tells the last point. The geometry
 * comes from trainingLossChartLayout, and only the inspection is held as state.
 */
import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { useT } from '../../shared/i18n'
import type { LossPoint } from './trainingJob'
import {
  CHART,
  formatTrainingStep,
  nearestTrainingLossPointIndex,
  PLOT_BOTTOM,
  trainingLossChartLayout,
} from './trainingLossChartLayout'

interface TrainingLossChartProps {
  points: readonly LossPoint[]
  /**
   * With null the layout gets no planned end, and the step axis has to follow from the points.
   */
  totalSteps: number | null
  hideTitle?: boolean
}

/** How far the policy is off, by step. Any point can be read with the pointer or the arrow keys. */
export function TrainingLossChart({ points, totalSteps, hideTitle = false }: TrainingLossChartProps) {
  const t = useT()
  // A key made of the values, such as "0,1,10,0.5" for two points. A new array with the same
  // values therefore keeps the inspection, which a comparison by identity would end on any render
  // that brings a fresh array.
  const data = points.join()
  // The index is kept together with the data it was chosen in, so a stale one is recognised while
  // rendering and needs no effect to reset it.
  const [inspection, setInspection] = useState<{ index: number; data: string } | null>(null)
  const title = !hideTitle && <span>{t('model.loss.chart')}</span>
  // It is -1 without points. The early return below must stay after the hooks, which have to run
  // in the same order on each render.
  const lastIndex = points.length - 1
  if (lastIndex < 0) {
    return (
      <div className="loss-chart">
        <p className="loss-chart__caption">
          {title}
          <strong>{t('model.loss.waiting')}</strong>
        </p>
      </div>
    )
  }

  // New points end an inspection: the caption then tells the latest again.
  const inspected = inspection?.data === data ? inspection.index : null
  const inspect = (index: number) => setInspection({ index, data })
  // The assertion holds because points is not empty here, and an inspected index counts only for
  // the same data it was clamped to.
  const [step, loss] = points[inspected ?? lastIndex]!
  const text = t('model.loss.current', { step: formatTrainingStep(step), loss: loss.toFixed(3) })
  const { stepMaximum, lossMaximum, x, y, line, area } = trainingLossChartLayout(points, totalSteps)
  const [lastStep, lastLoss] = points[lastIndex]!
  const right = CHART.width - CHART.right

  function followPointer(event: PointerEvent<SVGRectElement>) {
    // Measured on the overlay, which covers just the plot, and in screen pixels like clientX, so
    // the scaling of the SVG doesn't matter.
    const { left, width } = event.currentTarget.getBoundingClientRect()
    // The share of the plot's width, held within 0 and 1. With left 100, width 400 and clientX 300
    // it is 0.5, which on an axis to 10,000 looks for the point nearest to step 5000. The lower
    // bound of 1 avoids a division by zero.
    const part = Math.min(1, Math.max(0, (event.clientX - left) / Math.max(1, width)))
    inspect(nearestTrainingLossPointIndex(points, part * stepMaximum))
  }

  function followKeys(event: KeyboardEvent) {
    // Other keys give undefined and return before preventDefault, so that Tab and the rest keep
    // their usual effect.
    const move = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!move) return
    event.preventDefault()
    // Moves by points, not by steps, and stops at both ends. With five points and none inspected,
    // ArrowLeft starts at index 4 and goes to 3.
    inspect(Math.min(lastIndex, Math.max(0, (inspected ?? lastIndex) + move)))
  }

  return (
    <figure className="loss-chart">
      <figcaption className="loss-chart__caption">
        {title}
        <strong>{text}</strong>
      </figcaption>
      <div className="loss-chart__drawing">
        <svg viewBox={`0 0 ${CHART.width} ${CHART.height}`} aria-label={t('model.loss.chartAria')}>
          {[0, lossMaximum / 2, lossMaximum].map((grid) => (
            <g key={grid}>
              <line className="loss-chart__grid" x1={CHART.left} x2={right} y1={y(grid)} y2={y(grid)} />
              <text x={CHART.left - 8} y={y(grid) + 4} textAnchor="end">
                {grid.toFixed(grid >= 10 ? 0 : 2)}
              </text>
            </g>
          ))}
          <text x={CHART.left} y={CHART.height - 8}>
            {formatTrainingStep(0)}
          </text>
          <text x={right} y={CHART.height - 8} textAnchor="end">
            {formatTrainingStep(stepMaximum)}
          </text>
          <path className="loss-chart__area" d={area} />
          <path className="loss-chart__line" d={line} />
          {inspected !== null && (
            <g className="loss-chart__cross">
              <line x1={x(step)} x2={x(step)} y1={CHART.top} y2={PLOT_BOTTOM} />
              <circle cx={x(step)} cy={y(loss)} r={4} />
            </g>
          )}
          <circle className="loss-chart__last" cx={x(lastStep)} cy={y(lastLoss)} r={3.5} />
          <rect
            className="loss-chart__overlay"
            x={CHART.left}
            y={CHART.top}
            width={right - CHART.left}
            height={PLOT_BOTTOM - CHART.top}
            tabIndex={0}
            role="slider"
            aria-label={t('model.loss.chart')}
            aria-valuemin={0}
            aria-valuemax={lastIndex}
            aria-valuenow={inspected ?? lastIndex}
            aria-valuetext={text}
            onPointerMove={followPointer}
            onPointerLeave={() => setInspection(null)}
            onFocus={() => inspect(inspected ?? lastIndex)}
            onBlur={() => setInspection(null)}
            onKeyDown={followKeys}
          />
        </svg>
        {inspected !== null && (
          <output
            className="loss-chart__tip"
            data-side={x(step) > CHART.width / 2 ? 'left' : 'right'}
            style={{ left: `${(100 * x(step)) / CHART.width}%`, top: `${(100 * y(loss)) / CHART.height}%` }}
          >
            {text}
          </output>
        )}
      </div>
    </figure>
  )
}

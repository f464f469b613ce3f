/*
 * Suggests episodes that stand out by duration or movement, lets the user exclude some, and starts
 * a copy of the dataset without them. The filter view model owns the analysis, the range, the
 * exclusions and the copy; this component keeps only two refs for moving the focus. Opening swaps
 * the entry button for a header, and the groups appear once the analysis has delivered them.
 * Selecting an episode to look at goes to the caller, whereas excluding goes to the filter, so the
 * two do not affect each other here. The copy dialog is mounted even while the panel is closed and
 * gets its state from copy.
 */
import { ChartNoAxesColumn, RefreshCw, Save } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useT } from '../../shared/i18n'
import { Button } from '../../shared/kit/Button'
import { ErrorNotice, Notice, ProductCheckboxField, ProductField } from '../../shared/kit/layout'
import { DatasetCopyModal } from './DatasetCopyModal'
import type { DatasetQualityMetric } from './datasetQualityAnalysis'
import type { DatasetQualityFilterViewModel } from './useDatasetQualityFilter'

interface DatasetQualityFilterProps {
  /**
   * Holds the state that must outlast a render, so closing the panel here discards nothing by
   * itself.
   */
  filter: DatasetQualityFilterViewModel
  /** The episode that is shown below. */
  selectedEpisodeIndex: number | null
  /**
   * Gets the zero-based episode index, though the label shows it one higher.
   */
  onSelectEpisode: (index: number) => void
}

/**
 * Gives the order of the columns. Each name is also a key of groups, part of a translation key and
 * a key of the table in Candidate, so a new group needs an entry in all of these.
 */
const GROUPS = ['duration', 'lowMovement', 'highChange'] as const

export function DatasetQualityFilter({ filter, selectedEpisodeIndex, onSelectEpisode }: DatasetQualityFilterProps) {
  const t = useT()
  const { open, loading, error, groups, excluded, counts, copy } = filter
  // An episode may stand in several groups, and the set counts it once. Before the analysis
  // arrives groups is null, and a Set made from null is empty. If the groups hold 2 and 5 while 5
  // and 9 are excluded, unlisted becomes 9, which the footer shows as episode 10 with a ticked
  // box; unticking it takes it out of the exclusions and so out of the footer.
  const candidates = new Set(groups && GROUPS.flatMap((group) => groups[group].map(({ episodeIndex }) => episodeIndex)))
  // Another range may take an excluded episode out of its group; it stays excluded, so it stays in sight.
  const unlisted = [...excluded].filter((index) => !candidates.has(index))
  // Limits the search for a button to this panel, so focus cannot land elsewhere on the page.
  const section = useRef<HTMLElement>(null)
  // Starts out equal to open, so the first run of the effect sees no change and does not take the
  // focus when the page appears.
  const wasOpen = useRef(open)
  // The button that opens or closes goes with its press; the keyboard goes on from the one in its place.
  useEffect(() => {
    // The first button in the section is Close when open and the entry button when closed, so this
    // relies on the header staying ahead of the other buttons. preventScroll keeps the page where
    // it is while the focus moves.
    if (wasOpen.current !== open) section.current?.querySelector('button')?.focus({ preventScroll: true })
    // Written after the comparison; done earlier, the two values would always match and the focus
    // would never move.
    wasOpen.current = open
  }, [open])

  return (
    <section ref={section} className="quality-filter" data-open={open} aria-label={t('data.qualityFilter.title')}>
      {open ? (
        <header>
          <h3>{t('data.qualityFilter.title')}</h3>
          <small className="quality-filter__hint">{t('data.qualityFilter.hint')}</small>
          <Button variant="secondary" compact onClick={filter.close}>
            {t('common.close')}
          </Button>
        </header>
      ) : (
        <button type="button" className="quality-filter__entry" onClick={filter.openQualityFilter}>
          <ChartNoAxesColumn aria-hidden />
          <strong>{t('data.qualityFilter.title')}</strong>
          <small>{t('data.qualityFilter.entryHint')}</small>
        </button>
      )}
      {open && loading && <p role="status">{t('data.qualityFilter.loading')}</p>}
      {open && error && (
        <>
          <ErrorNotice error={error} />
          {!copy.busy && (
            <Button variant="secondary" compact icon={<RefreshCw aria-hidden />} onClick={filter.loadQualityAnalysis}>
              {t('data.qualityFilter.retry')}
            </Button>
          )}
        </>
      )}
      {open && groups && (
        <>
          {filter.warnings.length > 0 && (
            <Notice tone="warning">
              {filter.warnings.map((warning, position) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two episodes may have the same trouble.
                <p key={position}>{warning}</p>
              ))}
            </Notice>
          )}
          <fieldset className="quality-filter__range">
            <legend>{t('data.qualityFilter.durationRange')}</legend>
            {(['min', 'max'] as const).map((bound) => (
              <ProductField key={bound} label={t(`data.qualityFilter.${bound}`)}>
                <input
                  type="number"
                  min={0}
                  step={0.1}
                  value={bound === 'min' ? filter.durationMin : filter.durationMax}
                  onChange={({ currentTarget }) => filter.changeDuration(bound, currentTarget.value)}
                />
              </ProductField>
            ))}
          </fieldset>
          <div className="quality-filter__groups">
            {GROUPS.map((group) => (
              <section key={group} aria-label={t(`data.qualityFilter.${group}`)}>
                <h4>{t(`data.qualityFilter.${group}`)}</h4>
                {groups[group].length === 0 ? (
                  <p>{t(group === 'duration' ? 'data.qualityFilter.noCandidates' : 'data.qualityFilter.noRanking')}</p>
                ) : (
                  <ul>
                    {groups[group].map((metric, position) => (
                      <Candidate
                        // biome-ignore lint/suspicious/noArrayIndexKey: an episode may be suggested twice.
                        key={position}
                        metric={metric}
                        group={group}
                        selected={metric.episodeIndex === selectedEpisodeIndex}
                        excluded={excluded.has(metric.episodeIndex)}
                        onSelect={() => onSelectEpisode(metric.episodeIndex)}
                        onToggleExcluded={() => filter.toggleQualityExcluded(metric.episodeIndex)}
                      />
                    ))}
                  </ul>
                )}
              </section>
            ))}
          </div>
          <footer>
            {unlisted.map((index) => (
              <ProductCheckboxField
                key={index}
                label={`${t('data.qualityFilter.episode', { index: index + 1 })} · ${t('data.qualityFilter.exclude')}`}
                checked
                onChange={() => filter.toggleQualityExcluded(index)}
              />
            ))}
            <p>
              <strong>{counts.kept}</strong> {t('data.qualityFilter.kept')}
            </p>
            <p>
              <strong>{counts.excluded}</strong> {t('data.qualityFilter.excluded')}
            </p>
            <Button
              variant="primary"
              compact
              icon={<Save aria-hidden />}
              disabled={copy.busy || filter.selectionError !== null}
              onClick={filter.beginCreateFilteredCopy}
            >
              {t('data.qualityFilter.create')}
            </Button>
          </footer>
        </>
      )}
      <DatasetCopyModal
        copy={copy}
        title={t('data.qualityFilter.confirmTitle')}
        hint={t('data.qualityFilter.confirmHint', { count: counts.excluded })}
        nameLabel={t('data.qualityFilter.name')}
        submitLabel={t('data.qualityFilter.confirm')}
        busyLabel={t('data.qualityFilter.creating')}
        submitIcon={<Save aria-hidden />}
        submitTone="primary"
      />
    </section>
  )
}

interface CandidateProps {
  /**
   * Carries the figures for all three groups, whichever one the row is shown in.
   */
  metric: DatasetQualityMetric
  group: (typeof GROUPS)[number]
  /**
   * Means the episode is the one being looked at; excluded is separate, so a row can be both,
   * either or neither.
   */
  selected: boolean
  excluded: boolean
  onSelect: () => void
  onToggleExcluded: () => void
}

/**
 * One suggested episode as a row with two controls: the large button selects it for viewing, the
 * checkbox excludes it. They are siblings because a checkbox nested in the button would be invalid
 * HTML and its press would also select.
 */
function Candidate({ metric, group, selected, excluded, onSelect, onToggleExcluded }: CandidateProps) {
  const t = useT()
  // All three entries are built before the group picks one, so durationS, movementScore and
  // changeScore must be numbers in every row. A duration of 12.5 reads 12.50 and a movement score
  // of 0.01234 reads 0.0123. Duration has no ranking, so its percentile is null and the last line
  // is omitted; a percentile of 0.126 is shown as 13.
  const { value, percentile } = {
    duration: { value: t('data.qualityFilter.seconds', { value: metric.durationS.toFixed(2) }), percentile: null },
    lowMovement: { value: metric.movementScore.toFixed(4), percentile: metric.movementPercentile },
    highChange: { value: metric.changeScore.toFixed(4), percentile: metric.changePercentile },
  }[group]
  return (
    <li data-selected={selected}>
      <button type="button" className="quality-filter__candidate" aria-pressed={selected} onClick={onSelect}>
        <strong>{t('data.qualityFilter.episode', { index: metric.episodeIndex + 1 })}</strong>
        <span>{value}</span>
        <small>{t('data.qualityFilter.frames', { frames: metric.frameCount })}</small>
        {percentile !== null && (
          <small>{t('data.qualityFilter.percentile', { value: Math.round(percentile * 100) })}</small>
        )}
      </button>
      <ProductCheckboxField label={t('data.qualityFilter.exclude')} checked={excluded} onChange={onToggleExcluded} />
    </li>
  )
}

/*
 * Shows the runnable models as a list of toggle buttons and keeps the selected one in view. The
 * configuration supplies both the models and the current choice; a click hands the model's id to
 * `chooseModel`, and the new choice comes back through `situation`. No selection is stored here,
 * so the list cannot disagree with the rest of the form.
 */
import { useEffect, useRef } from 'react'
import { useT } from '../../shared/i18n'
import { modelRobotCompatibility } from '../../shared/runModelCompatibility'
import { modelPolicy, modelTrainSteps, runModelDisplayName, runModelTargetId } from './runRecords'
import type { RunConfiguration } from './useRunConfiguration'

interface RunModelListProps {
  configuration: RunConfiguration
  disabled: boolean
}

/** The models that fit the arm. */
export function RunModelList({ configuration, disabled }: RunModelListProps) {
  const t = useT()
  const { runnable, situation, chooseModel, parts } = configuration
  const list = useRef<HTMLUListElement>(null)
  // The effect hangs on this id, not on the model object, so a reloaded list with the same choice
  // does not undo the operator's own scrolling.
  const selectedId = runModelTargetId(situation.model)
  // Only the list moves, never the page.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another selection is the reason to run again.
  useEffect(() => {
    const selected = list.current?.querySelector('[data-selected="true"]')?.getBoundingClientRect()
    // With no model selected, or one that is not in the list, nothing scrolls.
    if (!selected) return
    const { top, bottom } = list.current!.getBoundingClientRect()
    // One of the two terms is zero as long as the row is shorter than the list. For a list from
    // 100 to 300, a row from 280 to 340 gives 0 + 40 and scrolls down by 40; a row starting at 80
    // gives -20 and scrolls up; a row in full view gives 0.
    list.current!.scrollTop += Math.min(0, selected.top - top) + Math.max(0, selected.bottom - bottom)
  }, [selectedId])
  return (
    <div className="field">
      <span className="field__label">{t('run.model')}</span>
      <ul ref={list} className="run-models" aria-label={t('run.model')}>
        {runnable.map((model) => {
          const id = runModelTargetId(model)
          const name = runModelDisplayName(model, id)
          const steps = modelTrainSteps(model)
          // Compares object identity, so `situation.model` has to be the very object out of
          // `runnable`, not a copy.
          const selected = situation.model === model
          return (
            <li key={id} className="run-models__model" data-selected={selected}>
              <button
                type="button"
                title={name}
                aria-pressed={selected}
                disabled={disabled}
                onClick={() => chooseModel(id)}
              >
                <strong>{name}</strong>
                <span>
                  {modelPolicy(model).toUpperCase()}
                  {steps !== null && <span>{t('model.card.steps', { steps })}</span>}
                  {!parts.setup.loading && modelRobotCompatibility(model, situation.setup) === 'unknown' && (
                    <span>{t('run.model.compatibility.unknown')}</span>
                  )}
                </span>
              </button>
              {selected && <small>{t('run.model.selected')}</small>}
            </li>
          )
        })}
      </ul>
    </div>
  )
}

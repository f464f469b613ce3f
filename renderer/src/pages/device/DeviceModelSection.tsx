/*
 * Lets the user pick an arm model from cards and go on to the next step. Selection lives in the
 * cards themselves: a press reports the profile id upwards, and the mark moves when the parent
 * hands down new cards. The footer depends on the selected card for its summary, its guide link
 * and its main button.
 */
import { LoaderCircle, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import type { DeviceProfileId } from '../../shared/device/profiles'
import { useT } from '../../shared/i18n'
import type { DeviceModelCard } from './deviceModelCards'
import { PairDrawing } from './drawings/SceneDrawings'
import { DeviceStepFooter } from './steps/DeviceStepFooter'
import { DeviceStepHeading } from './steps/DeviceStepHeading'

interface DeviceModelSectionProps {
  cards: DeviceModelCard[]
  followerOnly: boolean
  /**
   * Changes the label of the main button and leaves out the link to the connection guide.
   */
  softwareSetup: boolean
  /**
   * Marks the one card whose save is running, while busy locks all cards. That card shows the
   * spinner even if it is already selected, because the spinner is tested before the badge.
   */
  savingId: DeviceProfileId | null
  busy: boolean
  footerAccessory: ReactNode
  onSelectProfile: (profileId: DeviceProfileId) => void
  onOpenInstallGuide: () => void
  onContinue: () => void
}

export function DeviceModelSection({
  cards,
  followerOnly,
  softwareSetup,
  savingId,
  busy,
  footerAccessory,
  onSelectProfile,
  onOpenInstallGuide,
  onContinue,
}: DeviceModelSectionProps) {
  const t = useT()
  // Undefined while no card is selected; the guide link and the main button are then disabled and
  // the summary asks for a choice.
  const selected = cards.find((card) => card.selected)
  return (
    <>
      <section className="device-step">
        <DeviceStepHeading
          title={t('device.model.title')}
          hint={t(followerOnly ? 'device.model.hintFollower' : 'device.model.hint')}
        />
        <div className="device-model__cards">
          {cards.map((card) => (
            <button
              key={card.profileId}
              type="button"
              className="device-model__card"
              aria-pressed={card.selected}
              aria-busy={card.profileId === savingId}
              disabled={busy}
              onClick={() => onSelectProfile(card.profileId)}
            >
              <PairDrawing family={card.family} followerOnly={followerOnly} />
              <strong>{card.title}</strong>
              <span className="device-model__mark">
                {card.profileId === savingId ? (
                  <LoaderCircle className="spinner" aria-hidden />
                ) : (
                  card.selected && (
                    <span className="status-badge" data-tone="good">
                      {t('device.selected')}
                    </span>
                  )
                )}
              </span>
            </button>
          ))}
        </div>
      </section>
      <DeviceStepFooter
        leading={
          !softwareSetup && (
            <button type="button" className="device-link" disabled={!selected} onClick={onOpenInstallGuide}>
              {t('device.ports.connectionGuide')}
            </button>
          )
        }
        leadingAccessory={footerAccessory}
        summary={modelSummary()}
        primaryAction={{
          label: t(softwareSetup ? 'device.software.use' : 'device.model.nextShort'),
          onClick: onContinue,
          disabled: busy || !selected,
          busy: savingId !== null,
        }}
      />
    </>
  )

  // As a function declaration it is hoisted, so the markup above can call it although it stands
  // after the return.
  function modelSummary() {
    if (!selected) return <p className="device-footer__reason">{t('device.model.selectPrompt')}</p>
    // Only the k330 family gets a reminder; for other selected families the summary stays empty.
    if (selected.family !== 'k330') return null
    return (
      <p className="device-footer__warning">
        <TriangleAlert aria-hidden />
        {t('device.model.k330Reminder')}
      </p>
    )
  }
}

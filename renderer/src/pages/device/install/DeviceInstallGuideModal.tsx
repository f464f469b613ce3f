/*
 * Shows one page of the install guide in a dialog: its drawing, its text and the buttons that lead
 * through the pages. It holds no state; the caller passes the pages and the current index, and
 * each click goes back out through a callback, so the page turns only when the caller passes a new
 * index. When no page exists at the index, the same dialog shows the unavailable title and hint,
 * without a step counter.
 */
import { HARDWARE_WIKI } from '../../../shared/desktop/makerAddresses'
import { useT } from '../../../shared/i18n'
import { Button } from '../../../shared/kit/Button'
import { GuidedFlowModal } from '../../../shared/kit/guidedFlow'
import { ProductCheckboxField } from '../../../shared/kit/layout'
import { InstallDrawing } from './InstallDrawing'
import type { InstallGuidePage } from './installGuide'

interface DeviceInstallGuideModalProps {
  pages: readonly InstallGuidePage[]
  index: number
  /**
   * Receives the index to show, counted from 0, not an offset. Back is offered only above 0 and
   * forward calls this only before the last page, so an index that starts in range stays there.
   */
  onTurn: (index: number) => void
  onClose: () => void
  /**
   * Called when the checkbox changes. The box is fixed at unchecked, so it acts as a button and
   * the caller has to close the dialog.
   */
  onHide: () => void
  onSkip: () => void
  onFinish: () => void
}

export function DeviceInstallGuideModal({
  pages,
  index,
  onTurn,
  onClose,
  onHide,
  onSkip,
  onFinish,
}: DeviceInstallGuideModalProps) {
  const t = useT()
  const page = pages[index]
  // With 3 pages, index 2 gives 2 >= 2, so the button says done and calls onFinish. With no pages,
  // 0 >= -1 holds too, so an empty guide can still be finished.
  const isLast = index >= pages.length - 1
  return (
    <GuidedFlowModal
      className="install-guide"
      size="wide"
      title={t(page ? 'device.install.title' : 'device.install.unavailableTitle')}
      hint={page ? undefined : t('device.install.unavailableHint')}
      onClose={onClose}
      step={page && { current: index + 1, total: pages.length, label: t('device.install.progress') }}
      footer={
        <>
          <ProductCheckboxField label={t('device.install.hideGuide')} checked={false} onChange={onHide} />
          <Button variant="secondary" onClick={onSkip}>
            {t('device.install.skip')}
          </Button>
          {index > 0 && (
            <Button variant="secondary" onClick={() => onTurn(index - 1)}>
              {t('common.back')}
            </Button>
          )}
          {/* One button throughout, so that the focus stays on it from page to page. */}
          <Button
            key="forward"
            variant="primary"
            data-autofocus
            onClick={() => (isLast ? onFinish() : onTurn(index + 1))}
          >
            {t(isLast ? 'device.install.done' : 'common.next')}
          </Button>
        </>
      }
    >
      {page && (
        <div className="install-guide__page">
          <InstallDrawing subject={page.drawing} step={page.drawingStep} />
          <div aria-live="polite">
            {page.title && <h3>{t(page.title)}</h3>}
            {page.points.length === 1 ? (
              <p>{t(page.points[0]!)}</p>
            ) : (
              <ol>
                {page.points.map((point) => (
                  <li key={point}>{t(point)}</li>
                ))}
              </ol>
            )}
          </div>
        </div>
      )}
      <a href={`${HARDWARE_WIKI}/robotics`} target="_blank" rel="noopener noreferrer">
        {t('device.install.docs')}
      </a>
    </GuidedFlowModal>
  )
}

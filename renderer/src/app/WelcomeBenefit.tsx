import type { WelcomeBenefitState } from '../shared/welcomeBenefitState'

export function WelcomeBenefitTrigger(_props: { benefit: WelcomeBenefitState | null; onOpen: () => void }) {
  return null
}

export interface WelcomeBenefitReminderProps {
  benefit: WelcomeBenefitState | null
  busy: boolean
  error: string
  regionReady?: boolean
  onLater: () => void
  onOpenClaim: () => void
}

export function WelcomeBenefitReminder(_props: WelcomeBenefitReminderProps) {
  return null
}

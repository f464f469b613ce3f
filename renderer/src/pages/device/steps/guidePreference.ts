import {
  hideOperationGuide,
  type OperationGuideScope,
  operationGuideIsHidden,
  operationGuidePreferenceKey,
} from '../../../shared/device/operationGuidePreferences'

/** A guide that nobody can be asked about is shown. */
export function isGuideHidden(scope: OperationGuideScope, robotModel: string): boolean {
  try {
    return operationGuideIsHidden(window.localStorage, operationGuidePreferenceKey(scope, robotModel))
  } catch {
    return false
  }
}

export function hideGuide(scope: OperationGuideScope, robotModel: string): void {
  try {
    hideOperationGuide(window.localStorage, operationGuidePreferenceKey(scope, robotModel))
  } catch {
    // The guide closes all the same, and comes again the next time.
  }
}

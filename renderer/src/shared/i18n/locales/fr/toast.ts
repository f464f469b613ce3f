/**
 * French labels for notifications, in two groups: the severity names, and the captions for the
 * technical details of an error.
 */
export const toast = {
  'toast.detail.context': 'Contexte',
  'toast.detail.diagnostics': 'Diagnostic',
  'toast.detail.domain': 'Domaine',
  'toast.detail.name': 'Type d’erreur',
  'toast.detail.retryable': 'Réessai possible',
  'toast.detail.source': 'Source',
  'toast.type.error': 'Erreur',
  'toast.type.info': 'Information',
  'toast.type.success': 'Succès',
  'toast.type.warning': 'Avertissement',
} as const

/**
 * French wording for offering to rebuild a missing, damaged or incompatible local index, or to put
 * it off. The description promises that models, datasets and calibration files stay untouched, so
 * it holds only while rebuilding leaves them alone. The skip text quotes two interface labels,
 * which must keep matching what the settings page displays.
 */
export const resourceIndexRecovery = {
  'resourceIndexRecovery.description':
    'L’index local est absent, endommagé ou incompatible avec cette version. La reconstruction indexe à nouveau vos fichiers, sans modifier les modèles, les jeux de données ni les fichiers de calibration.',
  'resourceIndexRecovery.eyebrow': 'Maintenance des données locales',
  'resourceIndexRecovery.rebuild': 'Reconstruire maintenant',
  'resourceIndexRecovery.rebuilding': 'Reconstruction…',
  'resourceIndexRecovery.skip': 'Plus tard',
  'resourceIndexRecovery.skipConsequence':
    'Vous pouvez ignorer cette étape, mais d’anciennes données risquent de ne pas apparaître pendant cette session. Pour les retrouver plus tard, ouvrez « Paramètres » et choisissez « Reconstruire l’index local ».',
  'resourceIndexRecovery.title': 'Reconstruire l’index local',
} as const

/**
 * Supplies the French wording shown when someone leaves a page while a task holds the robot or
 * other devices, and when stopping that task goes wrong. The task names carry their own article
 * because they are dropped into {task}: with "la calibration", the body reads "il faut arrêter la
 * calibration et libérer les appareils". The three arm messages separate an arm at work, one that
 * may still move and one whose state is unknown; merging them would hide that uncertainty from
 * people nearby. Placeholder names must stay untranslated, since they are part of the text to be
 * matched.
 */
export const navigationGuard = {
  'navigationGuard.armAtWork': 'Un bras est en action.',
  'navigationGuard.armMayMove': 'Un bras était en action et peut encore bouger. Arrêtez-le directement sur l’appareil.',
  'navigationGuard.armUnknown': 'On ne sait pas encore si un bras est en action. L’application continue de vérifier.',
  'navigationGuard.body':
    'Avant de quitter cette page, il faut arrêter {task} et libérer les appareils en toute sécurité.',
  'navigationGuard.bodyService': 'Quitter cette page désactivera {task} et déconnectera l’opérateur distant.',
  'navigationGuard.confirm': 'Arrêter et quitter',
  'navigationGuard.hint': 'La tâche en cours utilise le robot ou d’autres appareils.',
  'navigationGuard.releaseFailed':
    'Le service local n’a pas confirmé que le robot a été libéré en toute sécurité. Ne laissez personne approcher et réessayez.',
  'navigationGuard.screenFailed': 'Cet écran ne peut pas être affiché',
  'navigationGuard.screenFailedBody':
    'Une erreur s’est produite pendant l’affichage. Rechargez la page pour continuer. Si un bras est en action, son bouton d’arrêt réapparaîtra.',
  'navigationGuard.screenReload': 'Recharger',
  'navigationGuard.stopFailed': 'La tâche n’a pas pu être arrêtée en toute sécurité. Vous restez sur cette page.',
  'navigationGuard.stopping': 'Arrêt en cours…',
  'navigationGuard.task.action': 'l’action en cours',
  'navigationGuard.task.calibration': 'la calibration',
  'navigationGuard.task.collection': 'la collecte',
  'navigationGuard.task.gravity': 'la compensation de gravité',
  'navigationGuard.task.remote': 'le pilotage à distance',
  'navigationGuard.task.replay': 'le rejeu sur le robot',
  'navigationGuard.task.run': 'l’exécution du modèle',
  'navigationGuard.task.sessionZero': 'Session Zero',
  'navigationGuard.task.teleop': 'la téléopération',
  'navigationGuard.title': 'Quitter cette page ?',
  'navigationGuard.toStop': 'Aller à son arrêt',
} as const

/**
 * Supplies the French wording for failures as one flat table, which `FR_WRITTEN` spreads in with
 * the other text groups. Most entries sit under one of two key families: `errors.code.` followed
 * by a number, or `errors.name.` followed by a dotted name. Many failures appear in both families,
 * so one problem can have two entries that must be kept in step by hand. The messages usually say
 * what happened and then what the user can do next. `as const` keeps the keys and texts as
 * readonly literal types, so a renamed key also changes the type of the merged table.
 */
export const errors = {
  'errors.code.1000': 'Une erreur inattendue s’est produite. Consultez les détails de l’erreur, puis réessayez.',
  'errors.code.1004':
    'Le service cloud a renvoyé une réponse invalide. Réessayez plus tard ; si le problème persiste, exportez les journaux d’assistance.',
  'errors.code.1011': 'Le réseau du système est indisponible. Ouvrez les détails pour identifier le service visé.',
  'errors.code.1012': 'La requête système a expiré. Ouvrez les détails pour identifier le service visé.',
  'errors.code.1020':
    'Une autre application utilise le port du service local. Fermez-la, puis redémarrez cette application.',
  'errors.code.1024': 'Hugging Face est injoignable. Vérifiez le réseau et réessayez.',
  'errors.code.1039': 'Le service local est indisponible. Consultez les détails, puis redémarrez le service.',
  'errors.code.1040': 'Le service local ne répond pas. Consultez les détails, puis redémarrez le service.',
  'errors.code.1041': 'Le service cloud Vantorel est injoignable. Vérifiez le réseau et réessayez.',
  'errors.code.1042': 'Le service cloud Vantorel ne répond pas. Réessayez plus tard.',
  'errors.code.1043': 'Hugging Face ne répond pas. Réessayez plus tard.',
  'errors.code.1044': 'Le service de mise à jour est injoignable. Vérifiez le réseau et réessayez.',
  'errors.code.1045': 'Le service de mise à jour ne répond pas. Réessayez plus tard.',
  'errors.code.1046': 'Le service local a renvoyé une réponse invalide. Redémarrez l’application et réessayez.',
  'errors.code.1048':
    'La mise à jour a échoué à son contrôle de fonctionnement ; la version précédente a été restaurée.',
  'errors.code.1049':
    'L’index local des ressources est absent ou incompatible. Reconstruisez l’index local dans « Paramètres ».',
  'errors.code.1201': 'Le service de facturation est momentanément indisponible. Réessayez plus tard.',
  'errors.code.1202': 'Crédits insuffisants. Rechargez d’abord des crédits, puis réessayez.',
  'errors.code.1203': 'Cette offre de crédits est indisponible pour le moment. Actualisez et choisissez-en une autre.',
  'errors.code.1204': 'Choisissez d’abord un moyen de paiement disponible.',
  'errors.code.1205': 'Les informations de la facture sont introuvables.',
  'errors.code.1206': 'Le moyen de paiement est introuvable. Actualisez et réessayez.',
  'errors.code.1208': 'Le service de facturation a renvoyé un résultat inconnu. Réessayez plus tard.',
  'errors.code.1209':
    'Le service de facturation est momentanément indisponible. Réessayez plus tard ; si le problème persiste, exportez les journaux d’assistance.',
  'errors.code.1213': 'Le devis de paiement a expiré. Recommencez la recharge.',
  'errors.code.1214':
    'L’état de la commande a changé. Actualisez l’historique de facturation pour voir le dernier état.',
  'errors.code.2501':
    'Le bus des servos ne répond pas : tous les servos ont cessé de répondre pendant la configuration (aucun moteur trouvé sur le bus). La cause habituelle est une chute de tension : les servos répondent au repos, mais décrochent en charge. Vérifiez : (1) l’alimentation externe des servos et son interrupteur ; (2) que la tension convient aux servos ; (3) le câblage du bus et l’adaptateur USB. Réessayez une fois l’alimentation vérifiée.',
  'errors.code.5012':
    'Le bras suiveur n’est pas connecté. Vérifiez son alimentation et sa connexion USB/CAN, contrôlez la connexion dans « Configuration », puis réessayez.',
  'errors.code.6201':
    'L’entraînement s’est interrompu de façon inattendue. Consultez les journaux de diagnostic, puis réessayez.',
  'errors.code.6202':
    'La conversion du jeu de données d’entraînement a échoué. Vérifiez son intégrité et l’environnement d’exécution, puis réessayez.',
  'errors.code.6203':
    'Aucun artefact de modèle utilisable après l’entraînement. Consultez les journaux et relancez l’entraînement.',
  'errors.code.6204': 'L’entraînement cloud a échoué. Consultez le diagnostic et réessayez.',
  'errors.code.6205':
    'L’artefact de l’entraînement cloud n’est pas encore prêt. Attendez la fin de l’entraînement, puis relancez le téléchargement.',
  'errors.code.6206':
    'Le téléchargement du modèle a été annulé. Le résultat de l’entraînement cloud reste disponible pour plus tard.',
  'errors.code.6207':
    'L’artefact de modèle téléchargé est endommagé ou son manifeste est invalide. Relancez le téléchargement ; si l’erreur se répète, exportez les journaux.',
  'errors.code.6208': 'L’entraînement local n’a pas pu démarrer. Réparez l’environnement d’exécution, puis réessayez.',
  'errors.code.6209':
    'L’entraînement local n’a pas pu préparer ou écrire ses fichiers. Vérifiez l’espace disque et les droits d’accès, puis réessayez.',
  'errors.code.6215': 'Le service d’entraînement cloud a indiqué un état de tâche inconnu. Actualisez et réessayez.',
  'errors.code.6217':
    'Le modèle d’entraînement cloud choisi est indisponible. Actualisez la liste des modèles et choisissez à nouveau.',
  'errors.code.6220':
    'Le contrôle du téléchargement du modèle a été perdu. Actualisez l’entraînement avant de démarrer ou d’annuler son téléchargement.',
  'errors.code.7128': 'Format d’ID de dépôt invalide. Utilisez la forme utilisateur/nom-du-jeu.',
  'errors.name.account.credits.insufficient':
    'Crédits insuffisants. Rechargez d’abord des crédits dans « Paramètres ».',
  'errors.name.account.credits.package_invalid': 'L’offre de crédits est invalide. Actualisez les offres et réessayez.',
  'errors.name.account.payment_method.required': 'Ajoutez un moyen de paiement avant de recharger.',
  'errors.name.dataset.hf.repo_name_invalid':
    'Format d’ID de dépôt invalide. Utilisez la forme utilisateur/nom-du-jeu.',
  'errors.name.desktop.data_folder.in_use':
    'Une autre fenêtre Robotique Vantorel ouverte utilise le même dossier de données. Fermez cette fenêtre, puis redémarrez le service.',
  'errors.name.desktop.data_move.failed':
    'Le dossier de données n’a pas pu être déplacé. Les paramètres indiquent où se trouvent vos données.',
  'errors.name.desktop.data_move.running':
    'Le dossier de données est en cours de déplacement. Attendez la fin, puis réessayez.',
  'errors.name.desktop.storage.running': 'Le stockage est en cours de nettoyage. Attendez la fin, puis réessayez.',
  'errors.name.desktop.training.running':
    'Un entraînement est en cours sur cet ordinateur et serait perdu. Arrêtez-le ou attendez sa fin, puis réessayez.',
  'errors.name.huggingface.session.network': 'Hugging Face est injoignable. Vérifiez le réseau et réessayez.',
  'errors.name.huggingface.session.timeout': 'Hugging Face ne répond pas. Réessayez plus tard.',
  'errors.name.system.backend.port_conflict':
    'Une autre application utilise le port du service local. Fermez-la, puis redémarrez cette application.',
  'errors.name.system.backend.request_timeout':
    'Le service local ne répond pas. Cette page réessaiera automatiquement dès qu’il sera rétabli.',
  'errors.name.system.backend.response_invalid':
    'Le service local a renvoyé une réponse invalide. Redémarrez l’application et réessayez.',
  'errors.name.system.backend.unavailable':
    'Le service local n’est pas encore prêt. Cette page reprendra automatiquement dès son démarrage.',
  'errors.name.system.cloud.network_unavailable':
    'Le service cloud Vantorel est injoignable. Vérifiez le réseau et réessayez.',
  'errors.name.system.cloud.request_timeout': 'Le service cloud Vantorel ne répond pas. Réessayez plus tard.',
  'errors.name.system.downstream.failed':
    'Le service cloud a renvoyé une réponse invalide. Réessayez plus tard ; si le problème persiste, exportez les journaux d’assistance.',
  'errors.name.system.network.unavailable':
    'Le réseau du système est indisponible. Ouvrez les détails pour identifier le service visé.',
  'errors.name.system.request.timeout':
    'La requête système a expiré. Ouvrez les détails pour identifier le service visé.',
  'errors.name.system.resource_index.rebuild_required':
    'L’index local des ressources n’a pas été créé. Reconstruisez-le dans « Paramètres ».',
  'errors.name.system.unknown':
    'Une erreur inattendue s’est produite. Consultez les détails de l’erreur, puis réessayez.',
  'errors.name.system.update.apply_rolled_back':
    'La mise à jour a échoué à son contrôle de fonctionnement ; la version précédente a été restaurée.',
  'errors.name.system.update.network_unavailable':
    'Le service de mise à jour est injoignable. Vérifiez le réseau et réessayez.',
  'errors.name.system.update.request_timeout': 'Le service de mise à jour ne répond pas. Réessayez plus tard.',
  'errors.traceIdSuffix': '[traceID: {id}]',
} as const

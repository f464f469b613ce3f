/**
 * Guides the user in French through device setup: model, ports, cameras, calibration and
 * teleoperation. Some texts quote a button, so « Démarrer la calibration », « Démarrer la
 * téléopération » and « Suivant » must change together with `device.calibration.start`,
 * `device.teleop.start` and `device.model.nextShort`. Several hints exist twice, where the key
 * ending in `Follower` speaks of one arm and the other of both. Placeholder names must survive
 * translation: found 4 and expected 6 give "(4/6 trouvés)", while a renamed one would stay in
 * braces. `{paths}` directly follows a word, so its value must bring its own leading space or
 * punctuation.
 */
export const device = {
  'device.auth.action': 'Autoriser',
  'device.auth.done': 'Autorisation accordée',
  'device.auth.required': 'L’accès à l’appareil doit être autorisé{paths}. Actualisez ensuite la liste des appareils.',
  'device.auth.sudoPlaceholder': 'Mot de passe sudo',
  'device.calibration.autoDescription':
    'Détecte automatiquement la course des articulations ; pour les bras SO-ARM dotés de butées mécaniques fiables.',
  'device.calibration.autoPrompt.completed': 'Calibration automatique terminée. Vous pouvez passer à l’étape suivante.',
  'device.calibration.autoPrompt.failed': 'Échec de la calibration automatique. Consultez l’erreur et réessayez.',
  'device.calibration.autoPrompt.follower.calibrating':
    'Calibration automatique du bras suiveur en cours. Ne le touchez pas et laissez-le connecté.',
  'device.calibration.autoPrompt.follower.importing':
    'Sauvegarde de la calibration automatique du suiveur. Veuillez patienter.',
  'device.calibration.autoPrompt.follower.starting':
    'Démarrage de la calibration automatique du suiveur. Tenez personnes et obstacles à distance des bras.',
  'device.calibration.autoPrompt.leader.calibrating':
    'Calibration automatique du bras leader en cours. Ne le touchez pas et laissez-le connecté.',
  'device.calibration.autoPrompt.leader.importing':
    'Sauvegarde de la calibration automatique du leader. Veuillez patienter.',
  'device.calibration.autoPrompt.leader.starting':
    'Démarrage de la calibration automatique du leader. Tenez personnes et obstacles à distance des bras.',
  'device.calibration.autoPrompt.starting':
    'Préparation de la calibration automatique. Tenez personnes et obstacles à distance des bras.',
  'device.calibration.autoPrompt.stopped':
    'Calibration automatique arrêtée. Vérifiez les appareils avant de recommencer.',
  'device.calibration.autoSafety.confirm':
    'J’ai vérifié que chaque articulation à calibrer a des butées mécaniques fiables et qu’il n’y a ni personne ni obstacle dans la zone de mouvement.',
  'device.calibration.autoStart': 'Calibration automatique',
  'device.calibration.autoStarted': 'Calibration automatique démarrée',
  'device.calibration.chooseMethodBody':
    'La position et les préparatifs correspondants s’affichent avant le début de la calibration.',
  'device.calibration.chooseMethodTitle': 'Choisissez une méthode de calibration',
  'device.calibration.completeBody': 'La calibration est sauvegardée. Passez à la vérification de la téléopération.',
  'device.calibration.completeTitle': 'Calibration terminée',
  'device.calibration.confirmNext': 'Confirmer et continuer',
  'device.calibration.follower': 'Suiveur',
  'device.calibration.inProgress': 'Calibration en cours',
  'device.calibration.joint.elbowFlex': 'Flexion du coude',
  'device.calibration.joint.gripper': 'Pince',
  'device.calibration.joint.shoulderLift': 'Élévation de l’épaule',
  'device.calibration.joint.shoulderPan': 'Rotation de la base',
  'device.calibration.joint.wristFlex': 'Flexion du poignet',
  'device.calibration.joint.wristRoll': 'Rotation du poignet',
  'device.calibration.jointState.active': 'En cours',
  'device.calibration.jointState.complete': 'Terminé',
  'device.calibration.jointState.pending': 'En attente',
  'device.calibration.k330.progressLabel': 'Progression de la calibration du zéro mécanique',
  'device.calibration.k330.prompt.complete':
    'Le zéro mécanique des deux bras est calibré. Vous pouvez passer à l’étape suivante.',
  'device.calibration.k330.prompt.completeFollower':
    'Le zéro mécanique du bras est calibré. Vous pouvez passer à l’étape suivante.',
  'device.calibration.k330.prompt.failed': 'La calibration n’a pas abouti. Consultez l’erreur et réessayez.',
  'device.calibration.k330.prompt.followerSaving':
    'Sauvegarde de la calibration du suiveur. Laissez l’appareil connecté et patientez.',
  'device.calibration.k330.prompt.followerZero':
    'Placez le bras suiveur au zéro mécanique comme sur l’image, fermez la pince, puis continuez une fois la position stable.',
  'device.calibration.k330.prompt.leaderSaving':
    'Sauvegarde de la calibration du leader. Laissez l’appareil connecté et patientez.',
  'device.calibration.k330.prompt.leaderZero':
    'Placez le bras leader au zéro mécanique comme sur l’image, fermez la pince, puis continuez une fois la position stable.',
  'device.calibration.k330.prompt.stopped': 'Calibration arrêtée. Vérifiez la position du bras avant de recommencer.',
  'device.calibration.k330.stage.complete': 'Terminé',
  'device.calibration.k330.stage.follower': 'Zéro du suiveur',
  'device.calibration.k330.stage.leader': 'Zéro du leader',
  'device.calibration.k330.status.awaitingConfirm': 'En attente de confirmation',
  'device.calibration.k330.status.complete': 'Terminé',
  'device.calibration.k330.status.failed': 'Échec de la calibration',
  'device.calibration.k330.status.saving': 'Sauvegarde',
  'device.calibration.k330.status.stopped': 'Arrêté',
  'device.calibration.leader': 'Leader',
  'device.calibration.manualDescription':
    'Suivez la page pour confirmer pas à pas la position médiane et la course des articulations.',
  'device.calibration.manualFailedPrompt': 'La calibration manuelle n’a pas abouti. Consultez l’erreur et réessayez.',
  'device.calibration.manualFollowerCenterPrompt':
    'Placez le suiveur dans la position médiane illustrée, puis confirmez pour calibrer la course de ses articulations.',
  'device.calibration.manualFollowerRangePrompt':
    'Déplacez chaque articulation du suiveur sur toute sa plage sûre ; le résultat est sauvegardé une fois toutes les articulations terminées.',
  'device.calibration.manualFollowerSavingPrompt':
    'Sauvegarde de la calibration du suiveur. Laissez l’appareil connecté et patientez.',
  'device.calibration.manualLeaderCenterPrompt':
    'Placez le leader en position médiane, puis confirmez pour calibrer la course de ses articulations.',
  'device.calibration.manualLeaderRangePrompt':
    'Déplacez lentement chaque articulation du leader sur toute sa plage sûre ; le tableau se met à jour en temps réel.',
  'device.calibration.manualLeaderSavingPrompt':
    'Sauvegarde de la calibration du leader. Laissez l’appareil connecté et patientez.',
  'device.calibration.manualPrepareClear':
    'D’après l’image, placez chaque articulation du leader vers le milieu de sa course.',
  'device.calibration.manualPrepareFollowerClear':
    'D’après l’image, placez chaque articulation vers le milieu de sa course.',
  'device.calibration.manualPrepareFollowerPose':
    'Vérifiez la position, démarrez, puis suivez la page jusqu’à la fin de la calibration.',
  'device.calibration.manualPrepareFollowerPower':
    'Laissez le bras sous tension et déplaçable à la main, sans personne ni obstacle autour.',
  'device.calibration.manualPrepareFollowerTitle': 'Vérifiez la position médiane du bras',
  'device.calibration.manualPreparePose':
    'Vérifiez la position, démarrez, puis suivez la page pour calibrer le leader et le suiveur.',
  'device.calibration.manualPreparePower':
    'Laissez le leader sous tension et déplaçable à la main, sans personne ni obstacle autour.',
  'device.calibration.manualPrepareTitle': 'Vérifiez la position médiane du leader',
  'device.calibration.manualStart': 'Calibration manuelle',
  'device.calibration.manualStoppedPrompt':
    'Calibration manuelle arrêtée. Vérifiez les appareils avant de recommencer.',
  'device.calibration.modeLabel': 'Mode de calibration',
  'device.calibration.nextBlocked.backendNotReady':
    'La calibration est finie, mais le service local ne l’a pas confirmée pour ce projet et cet appareil. Vérifiez les associations ou recalibrez.',
  'device.calibration.nextBlocked.notCompleted': 'Effectuez d’abord la calibration.',
  'device.calibration.nextBlocked.running': 'La calibration est encore en cours. Attendez la fin.',
  'device.calibration.phase.homing': 'Retour à l’origine',
  'device.calibration.phase.range': 'Calibration de la course',
  'device.calibration.phase.zero': 'Calibration du zéro',
  'device.calibration.preflightK330Clear':
    'Ramenez lentement chaque articulation à la position initiale illustrée à gauche.',
  'device.calibration.preflightK330FollowerPose':
    'Une fois le bras en place, cliquez sur « Démarrer la calibration » ci-dessous.',
  'device.calibration.preflightK330Pose':
    'Une fois les deux bras en place, cliquez sur « Démarrer la calibration » ci-dessous.',
  'device.calibration.preflightK330Power':
    'Vérifiez que les bras sont bien alimentés et qu’aucune force extérieure ne retient une articulation.',
  'device.calibration.preflightK330Title': 'Avant la calibration : position initiale',
  'device.calibration.preflightSoClear':
    'Amenez lentement chaque articulation à la position médiane illustrée ci-dessous ; les bras sont alors à peu près verticaux.',
  'device.calibration.preflightSoFollowerPose':
    'Une fois le bras immobile en position médiane, cliquez sur « Démarrer la calibration » ci-dessous.',
  'device.calibration.preflightSoFollowerPower':
    'Vérifiez que le bras est sous tension et qu’il n’y a ni personne ni obstacle dans la zone de mouvement.',
  'device.calibration.preflightSoPose':
    'Une fois les deux bras immobiles en position médiane, cliquez sur « Démarrer la calibration » ci-dessous.',
  'device.calibration.preflightSoPower':
    'Retirez toute charge des deux bras et vérifiez qu’il n’y a ni personne ni obstacle dans la zone de mouvement.',
  'device.calibration.preflightSoTitle': 'Avant la calibration : position médiane',
  'device.calibration.productHintK330':
    'Ramenez les deux bras à la position initiale illustrée à gauche, puis effectuez la calibration pas à pas.',
  'device.calibration.productHintK330Follower':
    'Ramenez le bras à la position initiale illustrée à gauche, puis effectuez la calibration pas à pas.',
  'device.calibration.productHintSo':
    'Ramenez les deux bras à la position médiane illustrée ci-dessous, puis effectuez la calibration pas à pas.',
  'device.calibration.productHintSoFollower':
    'Ramenez le bras à la position médiane illustrée ci-dessous, puis effectuez la calibration pas à pas.',
  'device.calibration.productTitle': 'Calibration du bras robotisé',
  'device.calibration.recalibrate': 'Recalibrer',
  'device.calibration.start': 'Démarrer la calibration',
  'device.camera.authHint': 'Si l’accès aux caméras est refusé, autorisez-le d’abord, puis relancez la recherche.',
  'device.camera.autoUnbound':
    'La caméra associée ({roles}) a été remplacée ; son association a été supprimée automatiquement. Pour continuer, associez-la à nouveau dans « Configuration ».',
  'device.camera.continueAuthorize': 'Autorisez d’abord l’accès aux caméras',
  'device.camera.continueComplete': 'Terminer la configuration',
  'device.camera.continueDifferentCameras': 'Les caméras supérieure et secondaire doivent être différentes',
  'device.camera.continueFrontMode': 'Choisissez la qualité de la caméra supérieure',
  'device.camera.continueRebind': 'Caméra non identifiée ; associez-la à nouveau',
  'device.camera.continueSecondaryMode': '{role} : choisissez la qualité',
  'device.camera.custom': 'Résolution et FPS personnalisés',
  'device.camera.customApply': 'Appliquer',
  'device.camera.customFps': 'FPS personnalisés',
  'device.camera.customHeight': 'Hauteur personnalisée',
  'device.camera.customHint': 'Saisissez la largeur, la hauteur et les FPS. Ils s’appliquent immédiatement.',
  'device.camera.customInvalid': 'Saisissez une largeur, une hauteur et des FPS valides.',
  'device.camera.customOption': 'Personnalisé',
  'device.camera.customWidth': 'Largeur personnalisée',
  'device.camera.disconnectedHint':
    'Une caméra associée est déconnectée. Reconnectez la même caméra et relancez la recherche ; son association est conservée, inutile de réinitialiser la configuration.',
  'device.camera.front': 'Caméra supérieure',
  'device.camera.guideDescription':
    'Avec des caméras, le bras robotisé voit en temps réel et peut reconnaître et localiser les objets. La préhension, la détection et les tâches similaires gagnent en précision et en autonomie.',
  'device.camera.guideHeading': 'Caméras',
  'device.camera.guideTagline': 'Donnez des yeux au bras robotisé 👀',
  'device.camera.guideTitle': 'Choisissez une disposition à deux caméras',
  'device.camera.hideGuide': 'Ne plus afficher',
  'device.camera.hint':
    'Une image d’aperçu indique que la caméra est disponible. Associez chaque caméra à son emplacement.',
  'device.camera.layoutFrontSide': 'Supérieure + latérale',
  'device.camera.layoutFrontSideLabel': 'Option 2',
  'device.camera.layoutFrontSideTitle': 'Caméra supérieure + vue latérale : Eye-to-Hand',
  'device.camera.layoutFrontWrist': 'Supérieure + pince',
  'device.camera.layoutFrontWristLabel': 'Option 1',
  'device.camera.layoutFrontWristTitle': 'Caméra supérieure + vue de la pince : Eye-in-Hand',
  'device.camera.layoutGripperPoint':
    'Fixez la caméra de pince à l’extrémité du bras robotisé, orientée vers l’avant de la pince.',
  'device.camera.layoutPrompt': 'Choisissez la disposition actuelle des caméras',
  'device.camera.layoutSidePoint':
    'Placez la caméra latérale vers l’avant du plan de travail, sur le côté, face au bras et à l’objet.',
  'device.camera.layoutTopDownPoint':
    'Fixez la caméra supérieure au-dessus du plan de travail, orientée vers le bas pour couvrir la zone de travail.',
  'device.camera.modeNotConfirmed':
    'Le service local n’a pas confirmé exactement le mode de caméra choisi ; la configuration n’a pas avancé.',
  'device.camera.openGuide': 'Changer la disposition',
  'device.camera.previewUnavailable': 'Aperçu indisponible',
  'device.camera.previousLayout': 'Votre configuration précédente utilisait :',
  'device.camera.qualityAdvanced': 'Qualité',
  'device.camera.rebindNotConfirmed':
    'Le service local n’a pas confirmé que la caméra est dissociée. L’association précédente est conservée.',
  'device.camera.scannedTitle': 'Aperçus des caméras',
  'device.camera.selectFront': 'Choisissez une caméra supérieure',
  'device.camera.selectSide': 'Choisissez une caméra latérale',
  'device.camera.selectWrist': 'Choisissez une caméra de pince',
  'device.camera.side': 'Caméra latérale',
  'device.camera.skip': 'Ignorer les caméras',
  'device.camera.skipWarning': 'Les caméras perdent leur place. Vous pourrez les réassocier à tout moment.',
  'device.camera.unbind': 'Dissocier',
  'device.camera.useLayout': 'Utiliser cette disposition',
  'device.camera.wrist': 'Caméra de pince',
  'device.can.adapterError': 'Adaptateur CAN non connecté',
  'device.can.adapterErrorHint': 'Vérifiez que l’adaptateur USB-CAN est bien branché et que son pilote est installé.',
  'device.can.driverDialog.body': 'Installez-le, puis relancez la recherche.',
  'device.can.driverDialog.install': 'Télécharger',
  'device.can.driverDialog.installGuide': 'Guide d’installation',
  'device.can.driverDialog.manualOpen': 'Ouvrir manuellement',
  'device.can.driverDialog.manualToast': 'Lien du site copié. Ouvrez-le dans un navigateur pour installer le pilote.',
  'device.can.ensureNotConfirmed':
    'Le service local n’a pas confirmé l’état du canal CAN ; l’association n’a pas été enregistrée.',
  'device.can.noResponse': 'Aucune réponse',
  'device.can.noResponseHint':
    'Vérifiez : (1) que l’adaptateur USB-CAN est bien branché ; (2) que les servos sont sous tension.',
  'device.can.partialMotors': 'Certains servos ne répondent pas ({found}/{expected} trouvés)',
  'device.can.pcanUnavailable': 'Pilote PCAN manquant.',
  'device.can.portError': 'Erreur du canal',
  'device.can.portErrorHint': 'Vérifiez le branchement de l’adaptateur et l’installation de son pilote.',
  'device.can.verified': 'Canal CAN prêt',
  'device.connection.issue.followerNotConnected': 'bras suiveur non connecté',
  'device.connection.issue.leaderNotConnected': 'bras leader non connecté',
  'device.connection.issue.setupIncomplete': 'configuration incomplète',
  'device.connection.warning': 'L’appareil n’est pas prêt : {reasons}',
  'device.diagnostics.export': 'Exporter le diagnostic',
  'device.diagnostics.exported': 'Diagnostic exporté',
  'device.footer.howCalibration': 'Comment calibrer',
  'device.footer.howTeleop': 'Comment téléopérer',
  'device.footer.label': 'Navigation de la configuration de l’appareil',
  'device.footer.teleopBlocked': 'Vérifiez d’abord la téléopération',
  'device.gravity.diagnose': 'Lancer le diagnostic',
  'device.gravity.diagnosing': 'Diagnostic en cours…',
  'device.gravity.diagnosticFailed': 'Échec du diagnostic',
  'device.gravity.diagnosticLogsDownloaded': 'Journal de diagnostic téléchargé',
  'device.gravity.diagnosticSuccess': 'Diagnostic réussi',
  'device.gravity.downloadDiagnosticLogs': 'Télécharger le journal de diagnostic',
  'device.gravity.productHint': 'Activez-la pour déplacer le bras suiveur à la main et ajuster sa position.',
  'device.gravity.productTitle': 'Compensation de gravité',
  'device.gravity.start': 'Démarrer',
  'device.gravity.startFailed': 'La compensation de gravité n’a pas démarré',
  'device.gravity.stop': 'Arrêter',
  'device.gravity.stopFirst': 'Arrêtez d’abord la compensation de gravité',
  'device.gravity.stopped': 'Compensation de gravité arrêtée',
  'device.install.body': 'Installer les bras robotisés',
  'device.install.controller': 'Installer la carte de commande',
  'device.install.dm.step1':
    'Fixez le bras robotisé à la table avec un serre-joint. Tournez-le ensuite à gauche et à droite pour vérifier que sa base ne bouge pas.',
  'device.install.dm.step2':
    'Reliez la carte USB-CAN à la carte de dérivation (signal et alimentation) avec un câble JST à 2 broches.',
  'device.install.dm.step3':
    'Reliez la carte USB-CAN au port série JST du premier moteur, à la base, avec un câble JST à 3 broches.',
  'device.install.dm.step4':
    'Branchez le câble XT30 2+2 libre du premier moteur du bras sur la carte de dérivation (signal et alimentation). L’alimentation doit être hors tension.',
  'device.install.dm.step5': 'Reliez l’ordinateur au module USB-CAN avec un câble USB-C.',
  'device.install.dm.step6':
    'Alimentez le bras robotisé : branchez l’alimentation sur le bras, puis sur la multiprise.',
  'device.install.docs': 'Ouvrir le guide d’installation officiel',
  'device.install.done': 'Terminer et associer les ports',
  'device.install.hideGuide': 'Ne plus afficher',
  'device.install.leader.step1':
    'Fixez le bras leader à la table avec un serre-joint de menuisier pour qu’il ne puisse pas bouger.',
  'device.install.leader.step2':
    'Alimentez le bras robotisé : branchez l’alimentation sur le bras, puis sur la multiprise.',
  'device.install.leader.step3': 'Reliez le bras robotisé à l’ordinateur avec un câble USB-C.',
  'device.install.power': 'Installer le connecteur d’alimentation',
  'device.install.progress': 'Progression de l’installation',
  'device.install.rs.step1':
    'Fixez le bras robotisé à la table avec un serre-joint. Tournez-le ensuite à gauche et à droite pour vérifier que sa base ne bouge pas.',
  'device.install.rs.step2':
    'Coupez le câble à 2 fils fourni. Fixez le fil rouge sur H et le fil noir sur L du module USB-CAN, puis branchez l’autre extrémité sur le module de dérivation XT30 (signal et alimentation).',
  'device.install.rs.step3': 'Branchez un câble XT30 2+2 sur le module de dérivation XT30 (signal et alimentation).',
  'device.install.rs.step4': 'Branchez l’autre extrémité du câble XT30 2+2 sur la base du bras robotisé.',
  'device.install.rs.step5':
    'Branchez le câble XT30 de l’alimentation sur la carte d’alimentation. L’alimentation doit être hors tension.',
  'device.install.rs.step6': 'Reliez l’ordinateur au module USB-CAN avec un câble USB-C.',
  'device.install.rs.step7':
    'Alimentez le bras robotisé : branchez l’alimentation sur le bras, puis sur la multiprise.',
  'device.install.skip': 'Ignorer le guide',
  'device.install.soArm.step1.point1':
    'Alignez la carte de commande avec son logement, vérifiez son sens et fixez-la solidement.',
  'device.install.soArm.step1.point2':
    'Reliez la carte de commande à l’ordinateur avec le câble de débogage et vérifiez que les deux connecteurs sont bien enfoncés.',
  'device.install.soArm.step1.point3':
    'Avant la mise sous tension, vérifiez qu’aucun câble n’est desserré, plié ou mal branché.',
  'device.install.soArm.step2.point1':
    'Fixez le connecteur d’alimentation par son verrou rotatif : tournez-le dans le sens horaire jusqu’au blocage.',
  'device.install.soArm.step2.point2':
    'Vérifiez que l’alimentation convient au bras robotisé (5 V pour le bras leader SO-101, 12 V pour le bras suiveur).',
  'device.install.soArm.step2.point3':
    'Mettez l’alimentation hors tension avant de brancher son câble sur le bras robotisé.',
  'device.install.soArm.step2.point4':
    'Après la mise sous tension, vérifiez au voyant de la carte de commande que l’alimentation est normale.',
  'device.install.soArm.step3.point1': 'Fixez solidement les deux bras robotisés à leur base ou à leur support.',
  'device.install.soArm.step3.point2':
    'Gardez une distance de sécurité entre eux et laissez la place pour toute leur amplitude de mouvement.',
  'device.install.soArm.step3.point3': 'Vérifiez que chaque articulation bouge librement, sans collision ni butée.',
  'device.install.title': 'Comment connecter le bras',
  'device.install.unavailableHint':
    'Aucun guide local pour ce modèle. Consultez la documentation d’installation officielle.',
  'device.install.unavailableTitle': 'Aucune vidéo d’installation disponible',
  'device.model.hint': 'Choisissez la paire leader + suiveur. La connexion et la calibration en dépendent.',
  'device.model.hintFollower':
    'Choisissez le modèle du suiveur. La connexion et la calibration en dépendent. Les projets de pilotage à distance n’utilisent pas de bras leader.',
  'device.model.k330Reminder': 'Le K330 RS et le K330 DM se ressemblent. Vérifiez bien le modèle.',
  'device.model.nextShort': 'Suivant',
  'device.model.selectPrompt': 'Choisissez un modèle d’appareil ci-dessus',
  'device.model.title': 'Choisissez le modèle de l’appareil',
  'device.ports.bindFollower': 'Associer au suiveur',
  'device.ports.bindLeader': 'Associer au leader',
  'device.ports.bindingComplete': 'Le leader et le suiveur sont associés.',
  'device.ports.bindingCompleteFollower': 'Le suiveur est associé.',
  'device.ports.bindingPending':
    'Associez les appareils dans l’ordre. Les ports proposés viennent toujours de la dernière recherche du service local.',
  'device.ports.boundMissing':
    'Le port associé est absent de la dernière recherche. Rebranchez-le, ou dissociez-le et relancez la recherche.',
  'device.ports.boundShort': 'Associé',
  'device.ports.connectionGuide': 'Comment connecter les bras robotisés',
  'device.ports.empty.title': 'Aucun port série trouvé',
  'device.ports.followerUsb': 'Bras suiveur',
  'device.ports.hint.canFollower':
    'Branchez l’adaptateur CAN du K330 RS, lancez la recherche, puis associez le suiveur.',
  'device.ports.hint.complete': 'Association terminée. Cliquez sur « Suivant » pour continuer.',
  'device.ports.hint.follower': 'Branchez le suiveur en USB, lancez la recherche, puis associez-le.',
  'device.ports.hint.followerOnly': 'Branchez le suiveur en USB, lancez la recherche, puis associez-le.',
  'device.ports.hint.leader': 'Branchez le leader en USB, lancez la recherche, puis associez-le.',
  'device.ports.leaderUsb': 'Bras leader',
  'device.ports.reScan': 'Rechercher',
  'device.ports.rebind': 'Dissocier',
  'device.ports.rebindNotConfirmed':
    'Le service local n’a pas confirmé que le port est dissocié. L’association précédente est conservée.',
  'device.ports.scannedCanTitle': 'Interfaces CAN détectées',
  'device.ports.scannedTitle': 'Choisissez un port série',
  'device.ports.unbindToBind': 'Dissociez d’abord pour associer un autre port',
  'device.ports.waitFollower': 'À associer',
  'device.ports.waitLeader': 'À associer',
  'device.remote.sessionLock':
    'Une session de pilotage à distance est en cours. L’association du suiveur est verrouillée jusqu’à sa fin.',
  'device.reset.action': 'Reconfigurer',
  'device.reset.hint': 'La réinitialisation efface le brouillon de configuration et les associations enregistrées.',
  'device.reset.sent': 'Configuration réinitialisée',
  'device.reset.title': 'Réinitialiser la configuration',
  'device.reset.warning':
    'Il faudra ensuite refaire les ports série, les caméras et la calibration avant toute collecte.',
  'device.save.notConfirmed': 'Le service local n’a pas confirmé l’enregistrement de la configuration. Réessayez.',
  'device.save.sent': 'Configuration enregistrée',
  'device.selected': 'Sélectionné',
  'device.servoCheck.action': 'Vérifier les servos',
  'device.servoCheck.allGood': 'Bras prêt',
  'device.servoCheck.check': 'Vérifier',
  'device.servoCheck.faultHint': 'Vérifiez le câblage et l’alimentation des servos en rouge',
  'device.servoCheck.gridHint':
    'Vert = répond ; rouge = ne répond pas : vérifiez le câblage et l’alimentation de ce servo.',
  'device.servoCheck.joint.elbowFlex': 'Flexion du coude',
  'device.servoCheck.joint.gripper': 'Pince',
  'device.servoCheck.joint.shoulderLift': 'Élévation de l’épaule',
  'device.servoCheck.joint.shoulderPan': 'Rotation de la base',
  'device.servoCheck.joint.wristFlex': 'Flexion du poignet',
  'device.servoCheck.joint.wristRoll': 'Rotation du poignet',
  'device.servoCheck.joint.wristYaw': 'Lacet du poignet',
  'device.servoCheck.responds': 'Répond',
  'device.servoCheck.roleFollower': 'Suiveur',
  'device.servoCheck.roleLeader': 'Leader',
  'device.servoCheck.running': 'Vérification…',
  'device.servoCheck.stop': 'Arrêter',
  'device.servoCheck.title': 'Vérification des servos',
  'device.sessionZero.confirm': 'Confirmer le zéro et téléopérer',
  'device.sessionZero.current': 'Appareil actuel : {device}',
  'device.sessionZero.detail': 'Le service local prépare Session Zero.',
  'device.sessionZero.prompt': 'Confirmez le zéro de l’appareil actuel en suivant les indications du service local.',
  'device.sessionZero.stopped': 'Confirmation du zéro annulée',
  'device.sessionZero.title': 'Confirmer le zéro du bras',
  'device.software.active':
    'L’appareil logiciel est actif. Les ports série, les caméras et la calibration matérielle sont ignorés ; l’état d’exécution vient toujours des vérifications du service local.',
  'device.software.dmHardwareOnly':
    'La compensation de gravité du K330 DM exige un bras réel ; elle sera disponible après le passage à un appareil matériel.',
  'device.software.use': 'Utiliser l’appareil logiciel',
  'device.step.calibration': 'Calibration',
  'device.step.camera': 'Caméras',
  'device.step.error': 'Problème',
  'device.step.model': 'Appareil',
  'device.step.ports': 'Ports série',
  'device.step.teleop': 'Téléopération',
  'device.stepsLabel': 'Étapes de la configuration de l’appareil',
  'device.stopCalibration.sent': 'Commande d’arrêt de la calibration envoyée',
  'device.stopTeleop.sent': 'Téléopération terminée',
  'device.stopTeleop.title': 'Arrêter la téléopération',
  'device.teleop.confirmNotConfirmed': 'Le service local n’a pas confirmé le résultat de la téléopération. Réessayez.',
  'device.teleop.dampedHold.body':
    'Seul l’amortissement des moteurs retient encore le suiveur ; vous pouvez le guider à la main. Ne libérez les moteurs qu’une fois le bras à sa position d’origine.',
  'device.teleop.dampedHold.confirm': 'Bras à l’origine, libérer',
  'device.teleop.dampedHold.detail':
    'Gardez cette fenêtre ouverte. Avant de confirmer la libération, ne débranchez pas le CAN et ne lancez aucune autre opération matérielle.',
  'device.teleop.dampedHold.eyebrow': 'Libération en sécurité',
  'device.teleop.dampedHold.title': 'Ramenez le bras à sa position d’origine',
  'device.teleop.guide':
    'Après avoir cliqué sur « Démarrer la téléopération », bougez le leader lentement et légèrement, puis vérifiez que le suiveur va dans le même sens.',
  'device.teleop.outcome.failure.cta': 'Revenir à la calibration',
  'device.teleop.outcome.success.again': 'Recommencer',
  'device.teleop.outcome.success.cta': 'Terminer',
  'device.teleop.outcome.success.cta.playback': 'Terminer et ouvrir le rejeu',
  'device.teleop.preflightArea':
    'Dégagez la zone de travail. Aucune personne ni aucun obstacle ne doit se trouver près des bras.',
  'device.teleop.preflightStop':
    'Vérifiez que la commande d’arrêt est disponible. Suivez les indications du service local avant de libérer un bras en maintien amorti.',
  'device.teleop.preflightTitle': 'Préparer la vérification des mouvements',
  'device.teleop.readiness.active.body':
    'Bougez lentement le leader et vérifiez que le suiveur l’accompagne sans à‑coups, dans le même sens.',
  'device.teleop.readiness.active.title': 'Téléopération en cours',
  'device.teleop.readiness.blocked.body': 'Terminez la calibration du bras et résolvez d’abord le problème qui bloque.',
  'device.teleop.readiness.blocked.title': 'La téléopération n’est pas prête',
  'device.teleop.readiness.preparing.body':
    'Confirmation du zéro mécanique et démarrage de la commande. Laissez l’appareil connecté.',
  'device.teleop.readiness.preparing.title': 'Préparation de la téléopération',
  'device.teleop.readiness.ready.body':
    'Le bras remplit les conditions de la téléopération ; la vérification peut commencer.',
  'device.teleop.readiness.ready.title': 'Appareil prêt',
  'device.teleop.readiness.result.body': 'Indiquez si cet essai de téléopération était normal ou anormal.',
  'device.teleop.readiness.result.title': 'Confirmez le résultat de la vérification',
  'device.teleop.readiness.stopping.body': 'Arrêt de la commande et libération du bras. Veuillez patienter.',
  'device.teleop.readiness.stopping.title': 'Arrêt sécurisé en cours',
  'device.teleop.readiness.verified.body': '',
  'device.teleop.readiness.verified.title': 'Vérification de la téléopération réussie',
  'device.teleop.result.abnormalBody': 'Le suiveur n’a pas suivi, est parti dans l’autre sens ou a bougé par à‑coups.',
  'device.teleop.result.abnormalCta': 'Anormale, revenir à la calibration',
  'device.teleop.result.abnormalTitle': 'Anormale',
  'device.teleop.result.body':
    'Le suiveur a-t-il bien suivi le leader ? Choisissez le résultat qui correspond à ce que vous avez vu.',
  'device.teleop.result.normalBody': 'Le suiveur suit le leader dans le même sens.',
  'device.teleop.result.normalCta': 'Confirmer que tout est normal',
  'device.teleop.result.normalTitle': 'Normale',
  'device.teleop.result.title': 'La téléopération était-elle normale ?',
  'device.teleop.returnToCalibration': 'Revenir à la calibration',
  'device.teleop.start': 'Démarrer la téléopération',
  'device.teleop.stopToConfirm': 'Arrêtez la téléopération pour confirmer le résultat',
  'device.title': 'Configuration de l’appareil',
  'device.unseenStop.nothing': 'Aucune étape de la configuration n’utilise les bras',
  'device.waiting': 'En attente du service des appareils…',
} as const

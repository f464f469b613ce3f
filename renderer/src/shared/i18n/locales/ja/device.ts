/**
 * Japanese texts for device setup, from model choice through ports, calibration and cameras to the
 * teleoperation check, plus faults and resets. Several sentences quote button labels held here,
 * such as 「キャリブレーションを開始」 and 「テレオペを開始」, so rename both together. Follower variants omit the leader
 * arm, which remote projects do not use. Pose hints say "left" for K330 and "below" for SO, tying
 * them to the screen layout. Placeholders must survive translation: found 4 and expected 6 give
 * "4/6 台を検出". Keep the SO-101 supply figures exact: 5 V for the leader, 12 V for the follower.
 */
export const device = {
  'device.auth.action': '許可する',
  'device.auth.done': 'アクセスを許可しました',
  'device.auth.required':
    'デバイスを使用するにはアクセスの許可が必要です{paths}。許可した後、デバイス一覧を更新してください。',
  'device.auth.sudoPlaceholder': 'sudo パスワード',
  'device.calibration.autoDescription':
    '確実な機械的ストッパーを備えた SO-ARM 向けです。関節の可動範囲を自動で検出します。',
  'device.calibration.autoPrompt.completed': '自動キャリブレーションが完了しました。次のステップに進めます。',
  'device.calibration.autoPrompt.failed':
    '自動キャリブレーションに失敗しました。エラーを確認してから、もう一度お試しください。',
  'device.calibration.autoPrompt.follower.calibrating':
    'フォロワーアームを自動キャリブレーションしています。アームに触れず、接続したままにしてください。',
  'device.calibration.autoPrompt.follower.importing':
    'フォロワーアームの自動キャリブレーション結果を保存しています。お待ちください。',
  'device.calibration.autoPrompt.follower.starting':
    'フォロワーアームの自動キャリブレーションを開始しています。アームの周囲に人や障害物がないようにしてください。',
  'device.calibration.autoPrompt.leader.calibrating':
    'リーダーアームを自動キャリブレーションしています。アームに触れず、接続したままにしてください。',
  'device.calibration.autoPrompt.leader.importing':
    'リーダーアームの自動キャリブレーション結果を保存しています。お待ちください。',
  'device.calibration.autoPrompt.leader.starting':
    'リーダーアームの自動キャリブレーションを開始しています。アームの周囲に人や障害物がないようにしてください。',
  'device.calibration.autoPrompt.starting':
    '自動キャリブレーションを準備しています。アームの周囲に人や障害物がないようにしてください。',
  'device.calibration.autoPrompt.stopped':
    '自動キャリブレーションを停止しました。もう一度開始する前に、デバイスを確認してください。',
  'device.calibration.autoSafety.confirm':
    'キャリブレーションするすべての関節に確実な機械的ストッパーがあり、動作範囲内に人や障害物がないことを確認しました。',
  'device.calibration.autoStart': '自動キャリブレーション',
  'device.calibration.autoStarted': '自動キャリブレーションを開始しました',
  'device.calibration.chooseMethodBody':
    'キャリブレーションを始める前に、選んだ方法に応じた姿勢と準備の手順が表示されます。',
  'device.calibration.chooseMethodTitle': 'キャリブレーション方法を選択',
  'device.calibration.completeBody': 'キャリブレーション結果を保存しました。続いてテレオペ確認に進んでください。',
  'device.calibration.completeTitle': 'キャリブレーション完了',
  'device.calibration.confirmNext': '確認して次へ',
  'device.calibration.follower': 'フォロワーアーム',
  'device.calibration.inProgress': 'キャリブレーション中',
  'device.calibration.joint.elbowFlex': '肘の曲げ',
  'device.calibration.joint.gripper': 'グリッパー',
  'device.calibration.joint.shoulderLift': '肩の上下',
  'device.calibration.joint.shoulderPan': 'ベース回転',
  'device.calibration.joint.wristFlex': '手首の曲げ',
  'device.calibration.joint.wristRoll': '手首の回転',
  'device.calibration.jointState.active': '計測中',
  'device.calibration.jointState.complete': '完了',
  'device.calibration.jointState.pending': '処理待ち',
  'device.calibration.k330.progressLabel': '機械原点キャリブレーションの進行状況',
  'device.calibration.k330.prompt.complete':
    '両方のアームの機械原点をキャリブレーションしました。次のステップに進めます。',
  'device.calibration.k330.prompt.completeFollower':
    'アームの機械原点をキャリブレーションしました。次のステップに進めます。',
  'device.calibration.k330.prompt.failed':
    'キャリブレーションが完了しませんでした。エラーを確認してから、もう一度お試しください。',
  'device.calibration.k330.prompt.followerSaving':
    'フォロワーアームのキャリブレーション結果を保存しています。デバイスを接続したままお待ちください。',
  'device.calibration.k330.prompt.followerZero':
    'フォロワーアームを図に示された機械原点の姿勢にしてグリッパーを閉じ、姿勢が安定してから続けてください。',
  'device.calibration.k330.prompt.leaderSaving':
    'リーダーアームのキャリブレーション結果を保存しています。デバイスを接続したままお待ちください。',
  'device.calibration.k330.prompt.leaderZero':
    'リーダーアームを図に示された機械原点の姿勢にしてグリッパーを閉じ、姿勢が安定してから続けてください。',
  'device.calibration.k330.prompt.stopped':
    'キャリブレーションを停止しました。もう一度開始する前に、アームの姿勢を確認してください。',
  'device.calibration.k330.stage.complete': '完了',
  'device.calibration.k330.stage.follower': 'フォロワーアームの原点',
  'device.calibration.k330.stage.leader': 'リーダーアームの原点',
  'device.calibration.k330.status.awaitingConfirm': '確認待ち',
  'device.calibration.k330.status.complete': '完了',
  'device.calibration.k330.status.failed': 'キャリブレーション失敗',
  'device.calibration.k330.status.saving': '保存中',
  'device.calibration.k330.status.stopped': '停止済み',
  'device.calibration.leader': 'リーダーアーム',
  'device.calibration.manualDescription': '画面の案内に従って、中央姿勢と関節の可動範囲を順に確認します。',
  'device.calibration.manualFailedPrompt':
    '手動キャリブレーションが完了しませんでした。エラーを確認してから、もう一度お試しください。',
  'device.calibration.manualFollowerCenterPrompt':
    'フォロワーアームを図の中央姿勢にしてから確定してください。続いて関節の可動範囲をキャリブレーションします。',
  'device.calibration.manualFollowerRangePrompt':
    'フォロワーアームの各関節を、安全に動かせる範囲の端から端まで動かしてください。すべての関節が完了すると結果が保存されます。',
  'device.calibration.manualFollowerSavingPrompt':
    'フォロワーアームのキャリブレーション結果を保存しています。デバイスを接続したままお待ちください。',
  'device.calibration.manualLeaderCenterPrompt':
    'リーダーアームを中央姿勢に合わせてから確定してください。続いて関節の可動範囲をキャリブレーションします。',
  'device.calibration.manualLeaderRangePrompt':
    'リーダーアームの各関節を、安全に動かせる範囲の端から端までゆっくり動かしてください。表はリアルタイムで更新されます。',
  'device.calibration.manualLeaderSavingPrompt':
    'リーダーアームのキャリブレーション結果を保存しています。デバイスを接続したままお待ちください。',
  'device.calibration.manualPrepareClear':
    '画像を参考に、リーダーアームの各関節を可動範囲の中央付近に動かしてください。',
  'device.calibration.manualPrepareFollowerClear': '画像を参考に、各関節を可動範囲の中央付近に動かしてください。',
  'device.calibration.manualPrepareFollowerPose':
    '姿勢を確認してから開始し、画面の案内に従ってキャリブレーションを進めてください。',
  'device.calibration.manualPrepareFollowerPower':
    'アームの電源を入れて手で動かせる状態に保ち、動作範囲内に人や障害物がないようにしてください。',
  'device.calibration.manualPrepareFollowerTitle': 'アームの中央姿勢を確認',
  'device.calibration.manualPreparePose':
    '姿勢を確認してから開始し、画面の案内に従ってリーダーアームとフォロワーアームをキャリブレーションしてください。',
  'device.calibration.manualPreparePower':
    'リーダーアームの電源を入れて手で動かせる状態に保ち、動作範囲内に人や障害物がないようにしてください。',
  'device.calibration.manualPrepareTitle': 'リーダーアームの中央姿勢を確認',
  'device.calibration.manualStart': '手動キャリブレーション',
  'device.calibration.manualStoppedPrompt':
    '手動キャリブレーションを停止しました。もう一度開始する前に、デバイスを確認してください。',
  'device.calibration.modeLabel': 'キャリブレーション方法',
  'device.calibration.nextBlocked.backendNotReady':
    'キャリブレーションは終了しましたが、現在のプロジェクトとデバイスに対する結果をバックエンドで確認できていません。デバイスの割り当てを確認するか、もう一度キャリブレーションしてください。',
  'device.calibration.nextBlocked.notCompleted': '先にキャリブレーションを開始し、完了してください。',
  'device.calibration.nextBlocked.running': 'キャリブレーションを実行しています。終わるまでお待ちください。',
  'device.calibration.phase.homing': 'ホームへ復帰中',
  'device.calibration.phase.range': '可動範囲のキャリブレーション',
  'device.calibration.phase.zero': '原点キャリブレーション',
  'device.calibration.preflightK330Clear': '各関節を左に示された初期姿勢にゆっくり戻してください。',
  'device.calibration.preflightK330FollowerPose':
    'アームが所定の姿勢になったら、下の「キャリブレーションを開始」をクリックしてください。',
  'device.calibration.preflightK330Pose':
    '両方のアームが所定の姿勢になったら、下の「キャリブレーションを開始」をクリックしてください。',
  'device.calibration.preflightK330Power':
    'アームに正常に給電されており、どの関節にも外から力がかかっていないことを確認してください。',
  'device.calibration.preflightK330Title': 'キャリブレーションの前に初期姿勢に戻す',
  'device.calibration.preflightSoClear':
    '各関節を下に示された中央姿勢にゆっくり動かし、アームをほぼ直立させてください。',
  'device.calibration.preflightSoFollowerPose':
    'アームが中央姿勢で静止したら、下の「キャリブレーションを開始」をクリックしてください。',
  'device.calibration.preflightSoFollowerPower':
    'アームの電源が入っており、動作範囲内に人や障害物がないことを確認してください。',
  'device.calibration.preflightSoPose':
    '両方のアームが中央姿勢で静止したら、下の「キャリブレーションを開始」をクリックしてください。',
  'device.calibration.preflightSoPower':
    '両方のアームから負荷を取り除き、動作範囲内に人や障害物がないことを確認してください。',
  'device.calibration.preflightSoTitle': 'キャリブレーションの前に中央姿勢に戻す',
  'device.calibration.productHintK330':
    '両方のアームを左に示された初期姿勢に戻してから、キャリブレーションを順に進めてください。',
  'device.calibration.productHintK330Follower':
    'アームを左に示された初期姿勢に戻してから、キャリブレーションを順に進めてください。',
  'device.calibration.productHintSo':
    '両方のアームを下に示された中央姿勢に戻してから、キャリブレーションを順に進めてください。',
  'device.calibration.productHintSoFollower':
    'アームを下に示された中央姿勢に戻してから、キャリブレーションを順に進めてください。',
  'device.calibration.productTitle': 'アームのキャリブレーション',
  'device.calibration.recalibrate': '再キャリブレーション',
  'device.calibration.start': 'キャリブレーションを開始',
  'device.camera.authHint':
    'カメラへのアクセス権限が足りない場合は、先にアクセスを許可してから、カメラをもう一度スキャンしてください。',
  'device.camera.autoUnbound':
    '割り当て済みのカメラ（{roles}）が交換されたため、割り当てを自動的に解除しました。続けるには、デバイスセットアップで割り当て直してください。',
  'device.camera.continueAuthorize': '先にカメラへのアクセスを許可してください',
  'device.camera.continueComplete': 'セットアップを完了',
  'device.camera.continueDifferentCameras': 'トップカメラとサブカメラには別々のカメラを選んでください',
  'device.camera.continueFrontMode': 'トップカメラの画質を選択してください',
  'device.camera.continueRebind': 'カメラの識別情報がありません。割り当て直してください',
  'device.camera.continueSecondaryMode': '{role}の画質を選択してください',
  'device.camera.custom': '解像度と FPS をカスタム設定',
  'device.camera.customApply': '適用',
  'device.camera.customFps': 'カスタム FPS',
  'device.camera.customHeight': 'カスタムの高さ',
  'device.camera.customHint': '撮影する幅、高さ、FPS を入力してください。保存するとすぐに適用されます。',
  'device.camera.customInvalid': '幅、高さ、FPS に有効な値を入力してください。',
  'device.camera.customOption': 'カスタム',
  'device.camera.customWidth': 'カスタムの幅',
  'device.camera.disconnectedHint':
    '保存済みのカメラが現在接続されていません。同じカメラを再接続して、もう一度スキャンしてください。割り当ては保持されているため、デバイスセットアップをリセットする必要はありません。',
  'device.camera.front': 'トップカメラ',
  'device.camera.guideDescription':
    'カメラを取り付けると、アームは視覚情報をリアルタイムに取得し、対象物を認識して位置を特定できます。これにより、把持や検出などのタスクの精度と自動化の度合いが高まります。',
  'device.camera.guideHeading': 'カメラ',
  'device.camera.guideTagline': 'アームに「目」を 👀',
  'device.camera.guideTitle': '2 台のカメラの配置を選択',
  'device.camera.hideGuide': '今後表示しない',
  'device.camera.hint':
    'プレビュー画像が表示されれば、カメラを使用できます。それぞれのカメラを設置位置に割り当ててください。',
  'device.camera.layoutFrontSide': 'トップ + サイド',
  'device.camera.layoutFrontSideLabel': '配置 2',
  'device.camera.layoutFrontSideTitle': 'トップカメラ + 横からの補助視点：Eye-to-Hand',
  'device.camera.layoutFrontWrist': 'トップ + グリッパー',
  'device.camera.layoutFrontWristLabel': '配置 1',
  'device.camera.layoutFrontWristTitle': 'トップカメラ + グリッパー視点：Eye-in-Hand',
  'device.camera.layoutGripperPoint': 'グリッパーカメラをアームの先端に取り付け、グリッパーの前方に向けます。',
  'device.camera.layoutPrompt': '現在のカメラ配置を選択してください',
  'device.camera.layoutSidePoint': 'サイドカメラを作業台の斜め前に置き、アームと対象物に向けます。',
  'device.camera.layoutTopDownPoint': 'トップカメラを作業台の上方に取り付け、作業領域全体が映るよう下に向けます。',
  'device.camera.modeNotConfirmed':
    'バックエンドが返したカメラモードが選択内容と一致しないため、次に進みませんでした。',
  'device.camera.openGuide': 'カメラ配置を変更',
  'device.camera.previewUnavailable': 'プレビューを利用できません',
  'device.camera.previousLayout': '前回のデバイスセットアップで使用した配置：',
  'device.camera.qualityAdvanced': '画質',
  'device.camera.rebindNotConfirmed':
    'カメラの割り当て解除をバックエンドで確認できませんでした。以前の割り当てを保持しています。',
  'device.camera.scannedTitle': 'カメラ画像のプレビュー',
  'device.camera.selectFront': 'トップカメラを選択してください',
  'device.camera.selectSide': 'サイドカメラを選択してください',
  'device.camera.selectWrist': 'グリッパーカメラを選択してください',
  'device.camera.side': 'サイドカメラ',
  'device.camera.skip': 'カメラの設定をスキップ',
  'device.camera.skipWarning': 'カメラの割り当てが解除されます。いつでも割り当て直せます。',
  'device.camera.unbind': '割り当て解除',
  'device.camera.useLayout': 'この配置を使用',
  'device.camera.wrist': 'グリッパーカメラ',
  'device.can.adapterError': 'CAN アダプター未接続',
  'device.can.adapterErrorHint':
    'USB-CAN アダプターがしっかり差し込まれ、ドライバーがインストールされていることを確認してください。',
  'device.can.driverDialog.body': 'インストールしてから、もう一度スキャンしてください。',
  'device.can.driverDialog.install': 'ダウンロードページへ',
  'device.can.driverDialog.installGuide': 'インストールガイド',
  'device.can.driverDialog.manualOpen': '手動で開く',
  'device.can.driverDialog.manualToast':
    'Web サイトのリンクをコピーしました。ブラウザーで開いてドライバーをインストールしてください。',
  'device.can.ensureNotConfirmed':
    'CAN チャネルの状態をバックエンドで確認できなかったため、割り当ては保存されませんでした。',
  'device.can.noResponse': '応答なし',
  'device.can.noResponseHint':
    '次の点を確認してください：（1）USB-CAN アダプターがしっかり差し込まれていること（2）サーボの電源が入っていること。',
  'device.can.partialMotors': '一部のサーボが応答なし（{found}/{expected} 台を検出）',
  'device.can.pcanUnavailable': 'PCAN ドライバーがありません。',
  'device.can.portError': 'チャネル異常',
  'device.can.portErrorHint': 'アダプターの接続とドライバーのインストールを確認してください。',
  'device.can.verified': 'CAN チャネル準備完了',
  'device.connection.issue.followerNotConnected': 'フォロワーアームが接続されていません',
  'device.connection.issue.leaderNotConnected': 'リーダーアームが接続されていません',
  'device.connection.issue.setupIncomplete': 'デバイスセットアップが完了していません',
  'device.connection.warning': 'デバイスの準備ができていません：{reasons}',
  'device.diagnostics.export': '診断情報をエクスポート',
  'device.diagnostics.exported': '診断情報をエクスポートしました',
  'device.footer.howCalibration': 'キャリブレーションの方法',
  'device.footer.howTeleop': 'テレオペの方法',
  'device.footer.label': 'デバイスセットアップのナビゲーション',
  'device.footer.teleopBlocked': '先にテレオペ確認を完了してください',
  'device.gravity.diagnose': '診断を実行',
  'device.gravity.diagnosing': '診断しています…',
  'device.gravity.diagnosticFailed': '診断に失敗しました',
  'device.gravity.diagnosticLogsDownloaded': '診断ログをダウンロードしました',
  'device.gravity.diagnosticSuccess': '診断に合格しました',
  'device.gravity.downloadDiagnosticLogs': '診断ログをダウンロード',
  'device.gravity.productHint': '有効にすると、フォロワーアームを手で動かして姿勢を調整できます。',
  'device.gravity.productTitle': '重力補償',
  'device.gravity.start': '開始',
  'device.gravity.startFailed': '重力補償を開始できませんでした',
  'device.gravity.stop': '停止',
  'device.gravity.stopFirst': '先に重力補償を停止してください',
  'device.gravity.stopped': '重力補償を停止しました',
  'device.install.body': 'アームの設置',
  'device.install.controller': '制御基板の取り付け',
  'device.install.dm.step1':
    'アームを G 型クランプでテーブルに固定します。固定した後、アームを左右に回し、土台が動かないことを確認してください。',
  'device.install.dm.step2': '2 ピン JST ケーブルで、USB-CAN ドライバー基板と信号・電源分配基板をつなぎます。',
  'device.install.dm.step3':
    '3 ピン JST ケーブルで、USB-CAN ドライバー基板とベースの 1 番目のモーターの JST シリアルポートをつなぎます。',
  'device.install.dm.step4':
    'アームの 1 番目のモーターから出ている空きの XT30 2+2 ケーブルを、信号・電源分配基板につなぎます。つなぐ前に、電源が入っていないことを確認してください。',
  'device.install.dm.step5': 'USB-C ケーブルで、コンピューターと USB-CAN モジュールをつなぎます。',
  'device.install.dm.step6': '電源ユニットをアームと電源タップにつなぎ、アームの電源を入れます。',
  'device.install.docs': '公式の設置ガイドを開く',
  'device.install.done': '設置を終えてポートを割り当てる',
  'device.install.hideGuide': '今後表示しない',
  'device.install.leader.step1':
    'リーダーアームを木工用クランプでテーブルに固定し、アームの土台が動かないようにします。',
  'device.install.leader.step2': '電源ユニットをアームにつないでから電源タップに差し込み、アームの電源を入れます。',
  'device.install.leader.step3': 'USB-C ケーブルで、アームとコンピューターをつなぎます。',
  'device.install.power': '電源コネクターの取り付け',
  'device.install.progress': '設置の進行状況',
  'device.install.rs.step1':
    'アームを G 型クランプでテーブルに固定します。固定した後、アームを左右に回し、土台が動かないことを確認してください。',
  'device.install.rs.step2':
    '付属の 2 ピンケーブルを切断します。USB-CAN モジュールの H に赤い線、L に黒い線を固定し、もう一方の端を XT30 信号・電源分配モジュールにつなぎます。',
  'device.install.rs.step3': 'XT30 2+2 ケーブルを XT30 信号・電源分配モジュールにつなぎます。',
  'device.install.rs.step4': 'XT30 2+2 ケーブルのもう一方の端をアームのベースにつなぎます。',
  'device.install.rs.step5':
    '電源ユニットの XT30 ケーブルを電源基板につなぎます。つなぐ前に、電源が入っていないことを確認してください。',
  'device.install.rs.step6': 'USB-C ケーブルで、コンピューターと USB-CAN モジュールをつなぎます。',
  'device.install.rs.step7': '電源ユニットをアームと電源タップにつなぎ、アームの電源を入れます。',
  'device.install.skip': 'スキップしてセットアップへ',
  'device.install.soArm.step1.point1': '制御基板をスロットに合わせ、向きを確認してしっかり固定します。',
  'device.install.soArm.step1.point2':
    '制御基板とコンピューターをデバッグケーブルでつなぎ、両端のコネクターが奥まで差し込まれていることを確認します。',
  'device.install.soArm.step1.point3':
    '電源を入れる前に、ケーブルの緩み、折れ曲がり、接続の間違いがないことを確認してください。',
  'device.install.soArm.step2.point1':
    '電源コネクターはツイストロック式です。時計回りに、ロックされるまで回して固定します。',
  'device.install.soArm.step2.point2':
    '電源がアームの入力条件に合っていることを確認してください（SO-101 のリーダーアームは 5 V、フォロワーアームは 12 V）。',
  'device.install.soArm.step2.point3': '電源ケーブルをアームにつなぐ前に、電源が入っていないことを確認してください。',
  'device.install.soArm.step2.point4':
    '電源を入れた後、制御基板のインジケーターを見て、正常に給電されていることを確認します。',
  'device.install.soArm.step3.point1': '両方のアームを土台または取り付け台にしっかり固定します。',
  'device.install.soArm.step3.point2':
    '2 台のアームの間に安全な距離を取り、それぞれが可動範囲いっぱいに動ける空間を確保します。',
  'device.install.soArm.step3.point3':
    'すべての関節が滑らかに動き、衝突したり限界位置に当たったりしないことを確認します。',
  'device.install.title': 'アームの接続方法',
  'device.install.unavailableHint': 'この機種のガイドはアプリ内にありません。公式の設置ドキュメントをご覧ください。',
  'device.install.unavailableTitle': '設置動画はありません',
  'device.model.hint':
    'リーダーアームとフォロワーアームの組み合わせを選択してください。以後の接続とキャリブレーションは、選択した組み合わせに合わせて行われます。',
  'device.model.hintFollower':
    'フォロワーアームの機種を選択してください。以後の接続とキャリブレーションは、選択した機種に合わせて行われます。リモートテレオペのプロジェクトではリーダーアームを使用しません。',
  'device.model.k330Reminder': 'K330 RS と K330 DM は外観が似ています。機種をよく確認してください。',
  'device.model.nextShort': '次へ',
  'device.model.selectPrompt': '上からデバイスの機種を選択してください',
  'device.model.title': 'デバイスの機種を選択',
  'device.ports.bindFollower': 'フォロワーアームに割り当て',
  'device.ports.bindLeader': 'リーダーアームに割り当て',
  'device.ports.bindingComplete': 'リーダーアームとフォロワーアームを割り当てました。',
  'device.ports.bindingCompleteFollower': 'フォロワーアームの割り当てが完了しました。',
  'device.ports.bindingPending':
    '現在のデバイスの割り当てを順に完了してください。候補には、バックエンドによる最新のスキャン結果が表示されます。',
  'device.ports.boundMissing':
    '割り当て済みのポートが最新のスキャンで見つかりませんでした。再接続するか、割り当てを解除してもう一度スキャンしてください。',
  'device.ports.boundShort': '割り当て済み',
  'device.ports.connectionGuide': 'アームの接続方法',
  'device.ports.empty.title': 'シリアルポートが見つかりません',
  'device.ports.followerUsb': 'フォロワーアーム',
  'device.ports.hint.canFollower':
    'K330 RS の CAN アダプターを接続し、スキャンしてフォロワーアームに割り当ててください。',
  'device.ports.hint.complete': '割り当てが完了しました。「次へ」をクリックして続けてください。',
  'device.ports.hint.follower': 'フォロワーアームを USB で接続し、スキャンして割り当ててください。',
  'device.ports.hint.followerOnly': 'フォロワーアームを USB で接続し、スキャンして割り当ててください。',
  'device.ports.hint.leader': 'リーダーアームを USB で接続し、スキャンして割り当ててください。',
  'device.ports.leaderUsb': 'リーダーアーム',
  'device.ports.reScan': '再スキャン',
  'device.ports.rebind': '割り当て解除',
  'device.ports.rebindNotConfirmed':
    'ポートの割り当て解除をバックエンドで確認できませんでした。以前の割り当てを保持しています。',
  'device.ports.scannedCanTitle': '検出された CAN インターフェース',
  'device.ports.scannedTitle': 'シリアルポートを選択',
  'device.ports.unbindToBind': '新しく割り当てるには先に解除してください',
  'device.ports.waitFollower': '割り当て待ち',
  'device.ports.waitLeader': '割り当て待ち',
  'device.remote.sessionLock':
    'リモート操作のセッションが進行中です。セッションが終了するまで、フォロワーアームの割り当ては変更できません。',
  'device.reset.action': 'セットアップをやり直す',
  'device.reset.hint': 'リセットすると、現在のデバイスセットアップの下書きと保存済みの割り当てが消去されます。',
  'device.reset.sent': 'デバイスセットアップをリセットしました',
  'device.reset.title': 'デバイスセットアップをリセット',
  'device.reset.warning':
    'リセットすると、データ収集の前に、シリアルポート、カメラ、キャリブレーションの設定をもう一度完了する必要があります。',
  'device.save.notConfirmed':
    'デバイスセットアップの保存をバックエンドで確認できませんでした。もう一度お試しください。',
  'device.save.sent': 'デバイスセットアップを保存しました',
  'device.selected': '選択済み',
  'device.servoCheck.action': 'サーボをチェック',
  'device.servoCheck.allGood': 'アーム準備完了',
  'device.servoCheck.check': 'チェック',
  'device.servoCheck.faultHint': '赤で示されたサーボの配線と電源を確認してください',
  'device.servoCheck.gridHint': '緑 = 応答あり、赤 = 応答なし。赤のサーボの配線と電源を確認してください。',
  'device.servoCheck.joint.elbowFlex': '肘の曲げ',
  'device.servoCheck.joint.gripper': 'グリッパー',
  'device.servoCheck.joint.shoulderLift': '肩の上下',
  'device.servoCheck.joint.shoulderPan': 'ベース回転',
  'device.servoCheck.joint.wristFlex': '手首の曲げ',
  'device.servoCheck.joint.wristRoll': '手首の回転',
  'device.servoCheck.joint.wristYaw': '手首の左右',
  'device.servoCheck.responds': '応答あり',
  'device.servoCheck.roleFollower': 'フォロワーアーム',
  'device.servoCheck.roleLeader': 'リーダーアーム',
  'device.servoCheck.running': 'チェックしています…',
  'device.servoCheck.stop': 'チェックを停止',
  'device.servoCheck.title': 'サーボチェック',
  'device.sessionZero.confirm': '原点を確定してテレオペを開始',
  'device.sessionZero.current': '現在のデバイス：{device}',
  'device.sessionZero.detail': 'バックエンドが原点確認を準備しています。',
  'device.sessionZero.prompt': '画面の指示に従って、現在のデバイスの原点位置を確認してください。',
  'device.sessionZero.stopped': '原点確認をキャンセルしました',
  'device.sessionZero.title': 'アームの原点を確認',
  'device.software.active':
    'ソフトウェアデバイスを使用しています。シリアルポートとカメラの割り当て、ハードウェアのキャリブレーションは省略されます。動作状態は引き続きバックエンドで確認されます。',
  'device.software.dmHardwareOnly':
    'K330 DM の重力補償には実機が必要です。ハードウェアデバイスに切り替えると利用できます。',
  'device.software.use': 'ソフトウェアデバイスを使用',
  'device.step.calibration': 'キャリブレーション',
  'device.step.camera': 'カメラ割り当て',
  'device.step.error': '異常',
  'device.step.model': 'デバイス選択',
  'device.step.ports': 'ポート割り当て',
  'device.step.teleop': 'テレオペ確認',
  'device.stepsLabel': 'デバイスセットアップのステップ',
  'device.stopCalibration.sent': 'キャリブレーションの停止指令を送信しました',
  'device.stopTeleop.sent': 'テレオペを終了しました',
  'device.stopTeleop.title': 'テレオペを停止',
  'device.teleop.confirmNotConfirmed': 'テレオペの結果をバックエンドで確認できませんでした。もう一度お試しください。',
  'device.teleop.dampedHold.body':
    'フォロワーアームはダンピングのみで保持されており、手で動かせます。モーターのトルクは、アームをホーム位置に戻してから解除してください。',
  'device.teleop.dampedHold.confirm': 'ホーム位置に戻したのでトルクを解除',
  'device.teleop.dampedHold.detail':
    'このウィンドウを開いたままにしてください。解除を確定するまで、CAN を抜いたり、ほかのハードウェア処理を開始したりしないでください。',
  'device.teleop.dampedHold.eyebrow': '安全なトルク解除',
  'device.teleop.dampedHold.title': 'アームを安全なホーム姿勢に戻してください',
  'device.teleop.guide':
    '「テレオペを開始」をクリックした後、リーダーアームをゆっくり小さく動かし、フォロワーアームが同じ方向に動くことを確認してください。',
  'device.teleop.outcome.failure.cta': 'キャリブレーションに戻る',
  'device.teleop.outcome.success.again': 'もう一度テレオペ',
  'device.teleop.outcome.success.cta': 'セットアップを完了',
  'device.teleop.outcome.success.cta.playback': '完了してアクション再生を開く',
  'device.teleop.preflightArea': '作業領域を空けてください。人や障害物をアームに近づけないでください。',
  'device.teleop.preflightStop':
    '停止ボタンが使えることを確認してください。ダンピング保持を解除する前に、画面の指示に従ってください。',
  'device.teleop.preflightTitle': '動作確認の準備',
  'device.teleop.readiness.active.body':
    'リーダーアームをゆっくり動かし、フォロワーアームが同じ方向に滑らかに追従することを確認してください。',
  'device.teleop.readiness.active.title': 'テレオペ実行中',
  'device.teleop.readiness.blocked.body': '先にアームのキャリブレーションを完了し、現在の問題を解決してください。',
  'device.teleop.readiness.blocked.title': 'テレオペの準備ができていません',
  'device.teleop.readiness.preparing.body':
    '機械原点を確認し、制御を開始しています。デバイスを接続したままにしてください。',
  'device.teleop.readiness.preparing.title': 'テレオペを準備しています',
  'device.teleop.readiness.ready.body': 'アームはテレオペの条件を満たしています。確認を開始できます。',
  'device.teleop.readiness.ready.title': 'デバイス準備完了',
  'device.teleop.readiness.result.body': '今回のテレオペが正常だったか、異常だったかを選択してください。',
  'device.teleop.readiness.result.title': '確認結果を選択',
  'device.teleop.readiness.stopping.body': '制御の停止とアームの解放を行っています。お待ちください。',
  'device.teleop.readiness.stopping.title': '安全な停止処理中',
  'device.teleop.readiness.verified.body': '',
  'device.teleop.readiness.verified.title': 'テレオペ確認に合格しました',
  'device.teleop.result.abnormalBody': 'フォロワーアームが追従しなかった、逆方向に動いた、または動きが途切れた。',
  'device.teleop.result.abnormalCta': '異常あり、キャリブレーションに戻る',
  'device.teleop.result.abnormalTitle': '異常',
  'device.teleop.result.body':
    'フォロワーアームがリーダーアームに正しく追従したかを確認し、実際の動きに合う結果を選択してください。',
  'device.teleop.result.normalBody': 'フォロワーアームがリーダーアームと同じ方向に追従した。',
  'device.teleop.result.normalCta': '正常として確定',
  'device.teleop.result.normalTitle': '正常',
  'device.teleop.result.title': 'テレオペは正常でしたか？',
  'device.teleop.returnToCalibration': 'キャリブレーションに戻る',
  'device.teleop.start': 'テレオペを開始',
  'device.teleop.stopToConfirm': 'テレオペを停止して結果を確定してください',
  'device.title': 'デバイスセットアップ',
  'device.unseenStop.nothing': 'デバイス設定でアームを使用中の処理はありません',
  'device.waiting': 'デバイスサービスの応答を待っています…',
} as const

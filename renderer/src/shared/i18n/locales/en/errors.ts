/**
 * Gives the English advice for failures under two separate key families, `errors.code.` with a
 * number and `errors.name.` with a dotted name. Some failures appear in both, and the wording may
 * differ: code 1039 asks the user to restart the service, while `system.backend.unavailable` says
 * that the page recovers by itself. A change to one entry therefore never reaches its counterpart.
 * A code without an entry comes back from `t` as the bare key, and from `translateOptional` as
 * undefined. Only `errors.traceIdSuffix` takes a value: with id `ab12` it becomes `[traceID:
 * ab12]`, and without values the braces stay visible.
 */
export const errors = {
  'errors.code.1000': 'An unexpected error occurred. Review the error details, then retry.',
  'errors.code.1004':
    'The cloud service returned an invalid response. Retry later, and export support logs if the problem persists.',
  'errors.code.1011': 'The system network is unavailable. Open the details to identify the target service.',
  'errors.code.1012': 'The system request timed out. Open the details to identify the target service.',
  'errors.code.1020': 'Another application is using the local backend port. Close it, then restart the app.',
  'errors.code.1024': 'Cannot reach Hugging Face. Check the network and try again.',
  'errors.code.1039': 'The local backend is unavailable. Review the details and restart the service when ready.',
  'errors.code.1040': 'The local backend timed out. Review the details and restart the service when ready.',
  'errors.code.1041': 'Cannot reach the Vantorel cloud service. Check the network and try again.',
  'errors.code.1042': 'The Vantorel cloud service timed out. Try again later.',
  'errors.code.1043': 'Hugging Face timed out. Try again later.',
  'errors.code.1044': 'Cannot reach the update service. Check the network and try again.',
  'errors.code.1045': 'The update service timed out. Try again later.',
  'errors.code.1046': 'The local backend returned an invalid response. Restart the app and try again.',
  'errors.code.1048': 'The update failed its health check and the previous version was restored.',
  'errors.code.1049': 'The local resource index is missing or incompatible. Rebuild the local index in Settings.',
  'errors.code.1201': 'The billing service is temporarily unavailable. Try again later.',
  'errors.code.1202': 'Not enough credits. Top up first, then retry.',
  'errors.code.1203': 'This credit package is currently unavailable. Refresh and pick another.',
  'errors.code.1204': 'Select an available payment method first.',
  'errors.code.1205': 'The invoice information could not be found.',
  'errors.code.1206': 'The payment method could not be found. Refresh and try again.',
  'errors.code.1208': 'The billing service returned an unrecognized result. Try again later.',
  'errors.code.1209':
    'The billing service is temporarily unavailable. Try again later; export support logs if it persists.',
  'errors.code.1213': 'The checkout quote expired. Start the top-up again.',
  'errors.code.1214': 'The order state changed. Refresh the billing history for the latest status.',
  'errors.code.2501':
    'Servo bus unresponsive: all servos stopped answering during configuration (no motors found on the bus). Typical cause is supply brownout — servos answer idle but drop out under load. Check: (1) external servo power supply and switch; (2) supply voltage matches the servo requirement; (3) bus cabling and the USB adapter. Retry once power is confirmed.',
  'errors.code.5012':
    'The follower arm is not connected. Check its power and USB/CAN connection and its state in Device Setup, then retry.',
  'errors.code.6201': 'The training process exited unexpectedly. Review the diagnostic logs, then retry.',
  'errors.code.6202':
    'Training dataset conversion failed. Check the dataset integrity and runtime environment, then retry.',
  'errors.code.6203': 'No usable model artifact was found after training. Review the training logs and train again.',
  'errors.code.6204': 'The cloud training job failed. Review the diagnostics and retry.',
  'errors.code.6205':
    'The cloud training artifact is not ready yet. Wait for the training job to finish, then retry the download.',
  'errors.code.6206':
    'The model download was cancelled. The cloud training result remains available to download later.',
  'errors.code.6207':
    'The downloaded model artifact is corrupted or has an invalid manifest. Retry the download and export logs if it repeats.',
  'errors.code.6208': 'The local training process could not start. Repair the runtime, then retry training.',
  'errors.code.6209':
    'Local training could not prepare or write its files. Check disk space and file permissions, then retry.',
  'errors.code.6215': 'The cloud training service reported an unknown job status. Refresh and retry.',
  'errors.code.6217': 'The selected cloud training model is unavailable. Refresh the model list and choose again.',
  'errors.code.6220':
    'Model download ownership was lost. Refresh the training job before starting or cancelling its download.',
  'errors.code.7128': 'Invalid repository ID format. Use namespace/dataset-name.',
  'errors.name.account.credits.insufficient': 'Not enough credits. Top up credits in Settings first.',
  'errors.name.account.credits.package_invalid': 'The credit package is invalid. Refresh the catalog and try again.',
  'errors.name.account.payment_method.required': 'Add a payment method before topping up.',
  'errors.name.dataset.hf.repo_name_invalid': 'Invalid repository ID format. Use namespace/dataset-name.',
  'errors.name.desktop.data_folder.in_use':
    'Another open Vantorel Robotics window is using the same data folder. Close that window, then restart the service.',
  'errors.name.desktop.data_move.failed': 'The data folder could not be moved. Settings show where your data is.',
  'errors.name.desktop.data_move.running': 'The data folder is being moved. Wait until that is done, then try again.',
  'errors.name.desktop.storage.running': 'Storage is being cleaned up. Wait until that is done, then try again.',
  'errors.name.desktop.training.running':
    'A training is running on this computer and would be lost. Stop it or wait until it is done, then try again.',
  'errors.name.huggingface.session.network': 'Cannot reach Hugging Face. Check the network and try again.',
  'errors.name.huggingface.session.timeout': 'Hugging Face timed out. Try again later.',
  'errors.name.system.backend.port_conflict':
    'Another application is using the local backend port. Close it, then restart the app.',
  'errors.name.system.backend.request_timeout':
    'The local backend timed out. This page will retry automatically when the service recovers.',
  'errors.name.system.backend.response_invalid':
    'The local backend returned an invalid response. Restart the app and try again.',
  'errors.name.system.backend.unavailable':
    'The local backend is not ready yet. This page will recover automatically when it starts.',
  'errors.name.system.cloud.network_unavailable':
    'Cannot reach the Vantorel cloud service. Check the network and try again.',
  'errors.name.system.cloud.request_timeout': 'The Vantorel cloud service timed out. Try again later.',
  'errors.name.system.downstream.failed':
    'The cloud service returned an invalid response. Retry later, and export support logs if the problem persists.',
  'errors.name.system.network.unavailable':
    'The system network is unavailable. Open the details to identify the target service.',
  'errors.name.system.request.timeout':
    'The system request timed out. Open the details to identify the target service.',
  'errors.name.system.resource_index.rebuild_required':
    'The local resource index has not been built. Rebuild it in Settings.',
  'errors.name.system.unknown': 'An unexpected error occurred. Review the error details, then retry.',
  'errors.name.system.update.apply_rolled_back':
    'The update failed its health check and the previous version was restored.',
  'errors.name.system.update.network_unavailable': 'Cannot reach the update service. Check the network and try again.',
  'errors.name.system.update.request_timeout': 'The update service timed out. Try again later.',
  'errors.traceIdSuffix': '[traceID: {id}]',
} as const

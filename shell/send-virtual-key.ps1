param(
  [Parameter(Mandatory = $true)]
  [int]$VirtualKey
)

# Without this a key that was never pressed would end with exit code 0.
$ErrorActionPreference = 'Stop'

Add-Type -Namespace VantorelRobotics -Name Keyboard -MemberDefinition @'
[DllImport("user32.dll")]
public static extern void keybd_event(byte virtualKey, byte scanCode, uint flags, UIntPtr extraInfo);
'@

$keyUp = 0x0002
[VantorelRobotics.Keyboard]::keybd_event([byte]$VirtualKey, 0, 0, [UIntPtr]::Zero)
Start-Sleep -Milliseconds 30
[VantorelRobotics.Keyboard]::keybd_event([byte]$VirtualKey, 0, $keyUp, [UIntPtr]::Zero)

// What Windows runs to listen: a script over the speech recogniser it already has, which works without the
// network. It prints one JSON object a line for each thing it hears. The wanted language comes in the
// environment, and so can a sound file to hear in place of the microphone.
export const LISTENER_SCRIPT = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
$output = New-Object System.IO.StreamWriter ([Console]::OpenStandardOutput()), (New-Object System.Text.UTF8Encoding $false)
function Report($what) {
  $output.Write((ConvertTo-Json $what -Compress) + [char]10)
  $output.Flush()
}
function Fail($code, $failure, $exitCode) {
  Report @{ type = 'error'; code = $code; message = $failure.Exception.Message }
  exit $exitCode
}

try { Add-Type -AssemblyName System.Speech } catch { Fail 'nospeech' $_ 2 }
$installed = @([System.Speech.Recognition.SpeechRecognitionEngine]::InstalledRecognizers())
if ($installed.Count -eq 0) {
  Report @{ type = 'error'; code = 'norecognizer' }
  exit 3
}

$wanted = [string]$env:DICTATION_CULTURE
$chosen = $installed | Where-Object { $_.Culture.Name -eq $wanted } | Select-Object -First 1
if (-not $chosen -and $wanted.Length -ge 2) {
  $language = $wanted.Substring(0, 2)
  $chosen = $installed | Where-Object { $_.Culture.TwoLetterISOLanguageName -eq $language } | Select-Object -First 1
}
if (-not $chosen) { $chosen = $installed | Where-Object { $_.Culture.Name -like 'en-*' } | Select-Object -First 1 }
if (-not $chosen) { $chosen = $installed[0] }

try {
  $engine = New-Object System.Speech.Recognition.SpeechRecognitionEngine -ArgumentList $chosen
  $engine.LoadGrammar((New-Object System.Speech.Recognition.DictationGrammar))
} catch { Fail 'nospeech' $_ 2 }
try {
  if ($env:DICTATION_SOUND) { $engine.SetInputToWaveFile($env:DICTATION_SOUND) }
  else { $engine.SetInputToDefaultAudioDevice() }
} catch { Fail 'nomic' $_ 4 }

Register-ObjectEvent $engine SpeechRecognized -SourceIdentifier 'text'
Register-ObjectEvent $engine SpeechHypothesized -SourceIdentifier 'guess'
Register-ObjectEvent $engine AudioLevelUpdated -SourceIdentifier 'level'
Register-ObjectEvent $engine RecognizeCompleted -SourceIdentifier 'end'
$engine.RecognizeAsync([System.Speech.Recognition.RecognizeMode]::Multiple)
Report @{ type = 'ready'; culture = $chosen.Culture.Name; name = $chosen.Description }

$lastLevel = -10
while ($true) {
  $heard = Wait-Event -Timeout 2
  if (-not $heard) { continue }
  Remove-Event -EventIdentifier $heard.EventIdentifier
  $what = $heard.SourceEventArgs
  switch ($heard.SourceIdentifier) {
    'text' {
      $confidence = [Math]::Round([double]$what.Result.Confidence, 3)
      Report @{ type = 'text'; text = $what.Result.Text; confidence = $confidence }
    }
    'guess' { Report @{ type = 'hyp'; text = $what.Result.Text } }
    'level' {
      if ([Math]::Abs($what.AudioLevel - $lastLevel) -ge 4) {
        $lastLevel = $what.AudioLevel
        Report @{ type = 'level'; level = $lastLevel }
      }
    }
    'end' {
      Report @{ type = 'end' }
      exit 0
    }
  }
}`

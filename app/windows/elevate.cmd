@echo off
rem Runs a program with one option and one file, with the rights of an administrator.
powershell -NoProfile -Command "exit (Start-Process -FilePath '%~1' -ArgumentList '%~2 \"%~3\"' -Verb RunAs -Wait -PassThru -WindowStyle Hidden).ExitCode"

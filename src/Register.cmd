@echo off
rem Tells Halvorin where its companion libraries are: in the folder "Shared" beside this file.
set key=Software\Corvane\Shared\Paths
if "%1"=="/force" goto write
reg query "HKCU\%key%" /v "Shared DLLs" 2>nul
if not errorlevel 1 goto taken
reg query "HKLM\%key%" /v "Shared DLLs" /reg:32 2>nul
if not errorlevel 1 goto taken

:write
reg add "HKCU\%key%" /v "Shared DLLs" /d "%~dp0Shared" /f
exit /b %errorlevel%

:taken
echo Other products have registered this folder already. Copy there what it lacks from
echo "%~dp0Shared", or run "%~nx0 /force" to use that one instead.
exit /b 1

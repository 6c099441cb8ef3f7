@echo off
rem Tells Halvorin where its companion libraries are: in the folder "Shared" beside this file.
setlocal
set "key=Software\Corvane\Shared\Paths"
set "own=%~dp0Shared"
set "known="
if /i "%~1"=="/force" goto write
for /f "tokens=3,*" %%a in ('reg query "HKLM\%key%" /v "Shared DLLs" /reg:32 2^>nul') do set "known=%%b"
for /f "tokens=3,*" %%a in ('reg query "HKCU\%key%" /v "Shared DLLs" 2^>nul') do set "known=%%b"
if not defined known goto write
if /i "%known%"=="%own%" goto done
if /i "%known%"=="%own%\" goto done
rem A folder that is gone helps nobody.
if not exist "%known%\*" goto write

echo Other products have registered "%known%" already. Copy there what it lacks from
echo "%own%", or run "%~nx0 /force" to use that one instead.
exit /b 1

:write
reg add "HKCU\%key%" /v "Shared DLLs" /d "%own%" /f
if errorlevel 1 exit /b 1
:done
echo Halvorin's libraries are registered in "%own%".
exit /b 0

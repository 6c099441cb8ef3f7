// The classes that users of Pascal know, in Pascal.
#include <algorithm>

#include "script/pascal/Library_Pascal.h"

namespace script {

bool IsStandardUnit(std::string_view name) {
    static constexpr std::string_view units[] = {"system",   "sysutils", "classes",  "math",      "strutils",
                                                 "types",    "variants", "contnrs",  "dateutils", "windows",
                                                 "forms",    "controls", "graphics", "dialogs",   "collections",
                                                 "defaults", "messages", "mmsystem", "crt"};
    return std::find(std::begin(units), std::end(units), name) != std::end(units);
}

const std::string_view StandardClasses = R"(
type
  TInterfacedObject = class end;
  TPersistent = class end;
  Exception = class
    Message: string;
  private
    Line: integer;
    Module: string;
  public
    InnerException: Exception;
    constructor Create(const Msg: string = ''; Inner: Exception = nil);
    constructor CreateFmt(const Msg: string; const Args: array of variant);
  end;
  EAbort = class(Exception);
  EAccessViolation = class(Exception);
  EArgumentException = class(Exception);
  EAssertionFailed = class(Exception);
  EConvertError = class(Exception);
  EIntError = class(Exception);
  EDivByZero = class(EIntError);
  EInOutError = class(Exception);
  EInvalidCast = class(Exception);
  EMathError = class(Exception);
  EInvalidOp = class(EMathError);
  EInvalidOperation = class(Exception);
  EListError = class(Exception);
  ERangeError = class(EIntError);
  EZeroDivide = class(EMathError);

procedure Abort;
begin
  raise EAbort.Create('The script has ended itself');
end;
procedure Assert(Condition: boolean; const Msg: string = 'An assertion failed');
begin
  if not Condition then raise EAssertionFailed.Create(Msg);
end;

constructor Exception.Create(const Msg: string = ''; Inner: Exception = nil);
begin
  Message := Msg;
  InnerException := Inner;
end;
constructor Exception.CreateFmt(const Msg: string; const Args: array of variant);
begin
  Message := Format(Msg, Args);
end;
)";

}  // namespace script

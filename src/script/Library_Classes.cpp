// The classes that users of Pascal know, in Pascal.
#include "script/Library.h"

namespace script {

// Pascal source, kept as text. The classes below Exception add nothing of their own and so inherit
// Message and both constructors. Create takes its text as it is, while CreateFmt puts Args into it
// with Format, which has to be known wherever this source is compiled.
const std::string_view StandardClasses = R"(
type
  Exception = class
    Message: string;
  private
    Line: integer;
    Module: string;
  public
    constructor Create(const Msg: string);
    constructor CreateFmt(const Msg: string; const Args: array of variant);
  end;
  EAbort = class(Exception);
  EAccessViolation = class(Exception);
  EArgumentException = class(Exception);
  EConvertError = class(Exception);
  EDivByZero = class(Exception);
  EInOutError = class(Exception);
  EInvalidCast = class(Exception);
  EInvalidOp = class(Exception);
  EInvalidOperation = class(Exception);
  ERangeError = class(Exception);

constructor Exception.Create(const Msg: string);
begin
  Message := Msg;
end;
constructor Exception.CreateFmt(const Msg: string; const Args: array of variant);
begin
  Message := Format(Msg, Args);
end;
)";

}  // namespace script

#include "core/GuardedCall.h"

#include <unwind.h>

#include "vcl/Windows.h"

// The system looks for handlers frame by frame, so the foreign code's own come first. Ours has the frames above it
// taken down and goes on behind the call, with the fault's code as the result.
extern "C" char GuardedCallFailed[];

// An exception of g++'s needs what its own handlers prepare: the code that destroys a frame's objects ends by going on
// to the place that is kept in the exception.
constexpr DWORD thrownByGcc = 0x20474343;

static _Unwind_Exception* PrepareException(EXCEPTION_RECORD& fault, void* frame) {
    auto* const exception = reinterpret_cast<_Unwind_Exception*>(fault.ExceptionInformation[0]);
    fault.NumberParameters = 4;
    fault.ExceptionInformation[1] = exception->private_[1] = reinterpret_cast<uintptr_t>(frame);
    fault.ExceptionInformation[2] = exception->private_[2] = reinterpret_cast<uintptr_t>(GuardedCallFailed);
    fault.ExceptionInformation[3] = exception->private_[3] = thrownByGcc;
    return exception;
}

extern "C" __attribute__((used)) EXCEPTION_DISPOSITION GuardedCallHandler(EXCEPTION_RECORD* fault, void* frame,
                                                                          CONTEXT* context,
                                                                          DISPATCHER_CONTEXT* dispatcher) {
    constexpr DWORD unwinding = 0x66, arrived = 0x20;  // it is told as well that its own frame is reached
    const bool isGcc = (fault->ExceptionCode & 0xFCFFFFFF) == thrownByGcc;
    if (fault->ExceptionFlags & arrived) {
        if (isGcc) _Unwind_DeleteException(reinterpret_cast<_Unwind_Exception*>(fault->ExceptionInformation[0]));
        dispatcher->ContextRecord->Rdx = isGcc ? thrownByGcc : fault->ExceptionCode;
    } else if (!(fault->ExceptionFlags & unwinding)) {
        RtlUnwindEx(frame, GuardedCallFailed, fault, isGcc ? PrepareException(*fault, frame) : nullptr, context,
                    dispatcher->HistoryTable);
    }
    return ExceptionContinueSearch;
}

asm(R"(
    .text
    .globl GuardedCallRoutine
    .globl GuardedCallFailed
    .def GuardedCallRoutine; .scl 2; .type 32; .endef
    .seh_proc GuardedCallRoutine
GuardedCallRoutine:
    pushq %rbp
    .seh_pushreg %rbp
    pushq %rsi
    .seh_pushreg %rsi
    pushq %rdi
    .seh_pushreg %rdi
    pushq %rbx
    .seh_pushreg %rbx
    subq $8, %rsp
    .seh_stackalloc 8
    movq %rsp, %rbp
    .seh_setframe %rbp, 0
    .seh_endprologue
    movq %rcx, %rax
    movq %r9, %rbx
    movq %rdx, %rsi
    movq %r8, %rcx
    cmpq $4, %rcx
    jae 1f
    movl $4, %ecx
1:  leaq 1(%rcx), %rdx
    andq $-2, %rdx
    shlq $3, %rdx
    subq %rdx, %rsp
    movq %rsp, %rdi
    cld
    rep movsq
    movq (%rsp), %rcx
    movq 8(%rsp), %rdx
    movq 16(%rsp), %r8
    movq 24(%rsp), %r9
    movq %rcx, %xmm0
    movq %rdx, %xmm1
    movq %r8, %xmm2
    movq %r9, %xmm3
    call *%rax
    movq %rax, (%rbx)
    movq %xmm0, 8(%rbx)
    xorl %edx, %edx
GuardedCallFailed:
    movl %edx, %eax
    leaq 8(%rbp), %rsp
    popq %rbx
    popq %rdi
    popq %rsi
    popq %rbp
    ret
    .seh_handler GuardedCallHandler, @unwind, @except
    .seh_endproc
)");

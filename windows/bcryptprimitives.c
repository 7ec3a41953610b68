// Wine 8 lacks this library, and programs in Go and Rust ask it for random numbers.
#include <windows.h>

BOOLEAN NTAPI SystemFunction036(PVOID, ULONG);

__declspec(dllexport) BOOL WINAPI ProcessPrng(BYTE *into, SIZE_T size) { return SystemFunction036(into, (ULONG)size); }

BOOL WINAPI DllMain(HINSTANCE self, DWORD why, LPVOID more) { return TRUE; }

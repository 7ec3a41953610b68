// Replaces programs of Windows that Wine lacks, above all PowerShell. It notes each start in a file with the program's name, C:\powershell.log, and answers
// PowerShell's scripts as Windows would.
#include <stdio.h>
#include <string.h>
#include <wchar.h>
#include <windows.h>

enum { ROOM = 1 << 16 };
static char script[ROOM], line[ROOM];

static char *utf8(const WCHAR *text, char *into) {
  WideCharToMultiByte(CP_UTF8, 0, text, -1, into, ROOM, 0, 0);
  return into;
}
static char *variable(const WCHAR *name) {
  static WCHAR value[ROOM];
  static char text[4][ROOM];
  static int next;
  if (!GetEnvironmentVariableW(name, value, ROOM)) value[0] = 0;
  return utf8(value, text[next++ % 4]);
}

static void note(const WCHAR *program, const char *what) {
  WCHAR file[MAX_PATH];
  const WCHAR *name = wcsrchr(program, '\\');
  swprintf(file, MAX_PATH, L"C:\\%ls", name ? name + 1 : program);
  WCHAR *end = wcsrchr(file, '.');
  wcscpy(end ? end : file + wcslen(file), L".log");
  FILE *log = _wfopen(file, L"a");
  fprintf(log, "%s\n", what);
  fclose(log);
}

/** True when there is a console. Without one the real PowerShell ends before its first line, and reports success. */
static int hasConsole(void) {
  return CreateFileW(L"CONOUT$", GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, NULL, OPEN_EXISTING, 0, NULL) != INVALID_HANDLE_VALUE;
}

/** Answers the questions to printers, one in each line. */
static void printers(void) {
  while (fgets(line, ROOM, stdin)) {
    int asksDriver = strstr(line, "\"do\":\"driver\"") != NULL;
    puts(asksDriver ? "{\"value\":{\"name\":\"HP LaserJet\",\"papers\":[\"A4\",\"210x297mm\"],\"paper\":\"A4\"}}" : "{\"value\":true}");
    fflush(stdout);
  }
}

/** Writes the text with which a script ends, as PowerShell does. */
static void lastWord(void) {
  char *end = strrchr(script, '\'');
  if (!end || end[1]) return;
  *end = 0;
  puts(strrchr(script, '\'') + 1);
}

static int powershell(const WCHAR *program) {
  char *first = strstr(script, "'Stop'"), *target = variable(L"NIVRA_TARGET");
  first = first ? first + strlen("'Stop'; ") : script;
  snprintf(line, ROOM, "%s | %.90s | %s", hasConsole() ? "runs" : "NO CONSOLE", first, target);
  for (char *at = line; *at; at++)
    if (*at == '\n' || *at == '\r') *at = ' ';
  note(program, line);
  if (!hasConsole()) return 0;
  Sleep(2500); // PowerShell takes as long to begin

  if (strstr(script, "ProtectedData")) while (fgets(line, ROOM, stdin)) fputs(line, stdout);
  else if (strstr(script, "ConvertFrom-Json")) printers();
  else if (strstr(script, "Win32_Printer")) puts("1\tNormal\tOffice");
  else if (strstr(script, "SaveFileDialog")) printf("%s\\%s\n", variable(L"NIVRA_FOLDER"), variable(L"NIVRA_NAME"));
  else lastWord();
  return 0;
}

int wmain(int count, WCHAR **given) {
  utf8(given[count - 1], script);
  if (wcsstr(given[0], L"powershell")) return powershell(given[0]);
  for (int at = 1; at < count; at++) snprintf(line + strlen(line), ROOM - strlen(line), at > 1 ? " %s" : "%s", utf8(given[at], script));
  note(given[0], line);
  return 0;
}

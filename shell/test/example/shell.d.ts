declare const shell: import('../../src/page/connection').ShellConnection

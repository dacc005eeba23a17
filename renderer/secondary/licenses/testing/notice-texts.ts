// Stands in for the build's texts in the tests of the pages.

export const APPLICATION_NOTICES = `# Tolmira notices

What we ship.

## Fonts

- \`Inter\` is at https://fonts.example/inter
- One part is under the MIT License
`;

export const DEPENDENCY_LICENSE_REPORT = `Installed package instances: 2

MIT, see https://packages.example
MIT
${"ab ".repeat(500)}`;

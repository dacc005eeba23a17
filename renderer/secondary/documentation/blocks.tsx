// biome-ignore-all lint/suspicious/noArrayIndexKey: the cells of a fixed table have only their place
import type { ReactNode } from "react";

// In the sections, italics are for labels alone, spelled as on screen. A test looks each one up.

export function Lead({ children }: { children: ReactNode }) {
  return <p className="lead">{children}</p>;
}

export function Callout({ children }: { children: ReactNode }) {
  return <div className="docs-callout">{children}</div>;
}

export function Table({ columns, rows }: { columns: string[]; rows: ReactNode[][] }) {
  return (
    <div className="table-wrap">
      <table>
        <thead>
          <tr>
            {columns.map((column) => (
              <th key={column}>{column}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((cells, row) => (
            <tr key={row}>
              {cells.map((cell, column) => (
                <td key={column}>{cell}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

import { Sparkles } from "lucide-react";
import { type Ref, useRef, useState } from "react";
import { Badge } from "../../ui/badge";
import { Button } from "../../ui/button";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "../../ui/select";
import { Textarea } from "../../ui/textarea";
import {
  type DemonstrationArea,
  type DemonstrationItem,
  generateDemonstrationItem,
} from "./demonstration-areas";

interface GeneratorPanelProps {
  area: DemonstrationArea;
  promptRef: Ref<HTMLTextAreaElement>;
  onGenerate(item: DemonstrationItem): void;
}

export function GeneratorPanel({ area, promptRef, onGenerate }: GeneratorPanelProps) {
  const [prompt, setPrompt] = useState("");
  const [choices, setChoices] = useState(() => area.recipe.map(({ options }) => options[0] ?? ""));
  const [status, setStatus] = useState("");
  const statusLine = useRef<HTMLParagraphElement>(null);

  function generate() {
    onGenerate(generateDemonstrationItem(area, prompt, choices));
    setPrompt("");
    setStatus("Generated and added to My creations.");
    // The button is disabled now, and would drop the focus.
    statusLine.current?.focus();
  }

  return (
    <section className="surface grid gap-6 rounded-panel p-6 md:grid-cols-[minmax(0,1fr)_20rem]">
      <div className="flex flex-col gap-4">
        <div>
          <h2 className="section-title">{area.generatorTitle}</h2>
          <p className="help-text mt-1">{area.generatorCopy}</p>
        </div>
        <Textarea
          ref={promptRef}
          rows={4}
          aria-label="Describe what to generate"
          placeholder={area.promptPlaceholder}
          value={prompt}
          onChange={(event) => setPrompt(event.target.value)}
          className="min-h-28 grow"
        />
        <div className="flex flex-wrap items-center gap-2">
          <span className="eyebrow mr-1 text-muted-foreground">Try</span>
          {area.promptIdeas.map((idea) => (
            <Button key={idea} variant="outline" size="sm" onClick={() => setPrompt(idea)}>
              {idea}
            </Button>
          ))}
        </div>
      </div>

      <div className="flex flex-col gap-3 rounded-card bg-wash px-4 pt-4 pb-2">
        <div className="flex items-center justify-between">
          <h3 className="font-semibold">Generation recipe</h3>
          <Badge className="bg-success/15">Ready</Badge>
        </div>
        {area.recipe.map(({ label, options }, index) => (
          <div key={label} className="flex items-center justify-between gap-3">
            <span className="help-text">{label}</span>
            <Select
              value={choices[index]}
              onValueChange={(choice) => setChoices(choices.with(index, choice))}
            >
              <SelectTrigger aria-label={label} className="w-44 bg-card">
                <SelectValue />
              </SelectTrigger>
              <SelectContent>
                {options.map((option) => (
                  <SelectItem key={option} value={option}>
                    {option}
                  </SelectItem>
                ))}
              </SelectContent>
            </Select>
          </div>
        ))}
        <Button size="lg" className="mt-auto" disabled={prompt.trim() === ""} onClick={generate}>
          <Sparkles />
          Generate
        </Button>
        <p
          ref={statusLine}
          role="status"
          tabIndex={-1}
          className="-mt-1 min-h-4 rounded-xs text-center text-muted-foreground text-xs"
        >
          {status}
        </p>
      </div>
    </section>
  );
}

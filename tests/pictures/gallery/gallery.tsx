// Every part of the UI kit, in each of its states.
import { Copy, Download, FolderOpen, Play, Trash2 } from "lucide-react";
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { ThemeProvider } from "../../../renderer/app/theme-provider";
import { ProductAreaGradientIcon } from "../../../renderer/theme/area-icons";
import { Badge } from "../../../renderer/ui/badge";
import { Button } from "../../../renderer/ui/button";
import { ButtonGroup } from "../../../renderer/ui/button-group";
import {
  Collapsible,
  CollapsibleContent,
  CollapsibleTrigger,
} from "../../../renderer/ui/collapsible";
import { CollectionHeader } from "../../../renderer/ui/collection-header";
import * as Menu from "../../../renderer/ui/dropdown-menu";
import { IconTile } from "../../../renderer/ui/icon-tile";
import { Input } from "../../../renderer/ui/input";
import { InteractiveCardButton } from "../../../renderer/ui/interactive-card-button";
import { Notice } from "../../../renderer/ui/notice";
import {
  Popover,
  PopoverContent,
  PopoverHeader,
  PopoverTitle,
  PopoverTrigger,
} from "../../../renderer/ui/popover";
import { Progress } from "../../../renderer/ui/progress";
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from "../../../renderer/ui/select";
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from "../../../renderer/ui/sheet";
import { Skeleton } from "../../../renderer/ui/skeleton";
import { Switch } from "../../../renderer/ui/switch";
import { Tabs, TabsList, TabsTrigger } from "../../../renderer/ui/tabs";
import { Textarea } from "../../../renderer/ui/textarea";
import {
  Tooltip,
  TooltipContent,
  TooltipProvider,
  TooltipTrigger,
} from "../../../renderer/ui/tooltip";
import { PRODUCT_AREAS } from "../../../shared/product-area-gradients";

/**
 * The literal types let each entry pass as a variant of the button. An entry also serves as key
 * and as caption, so it may occur just once.
 */
const VARIANTS = ["default", "outline", "secondary", "ghost", "destructive", "link"] as const;

// The page must contain an element with the id "app": the cast only quiets the type checker, and
// React throws when the container is null. The components can be named here ahead of their
// definitions because function declarations are hoisted; turned into constants, they would have to
// move above this call. Both providers enclose the whole tree, so every shelf shares one theme and
// one tooltip context. The header's action does nothing when pressed.
createRoot(document.getElementById("app") as HTMLElement).render(
  <ThemeProvider>
    <TooltipProvider>
      <main className="mx-auto flex max-w-5xl flex-col gap-6 p-8 pt-12">
        <Floating />
        <CollectionHeader
          area="playlists"
          icon={FolderOpen}
          label="Gallery"
          title="The UI kit"
          description="Every part, in each of its states."
          actionLabel="New playlist"
          onCreate={() => {}}
        />
        <Buttons />
        <Fields />
        <Signals />
      </main>
    </TooltipProvider>
  </ThemeProvider>,
);

/**
 * The frame that the groups below share: a heading over a row that wraps when it is full.
 */
function Shelf({ title, children }: { title: string; children: ReactNode }) {
  // The children become direct items of the flex row, so widths and classes such as "flex-1" on a
  // part act against its neighbours. Wrapping a part in another element would take that away.
  return (
    <section>
      <h2 className="eyebrow mb-2 text-muted-foreground">{title}</h2>
      <div className="flex flex-wrap items-center gap-3">{children}</div>
    </section>
  );
}

/**
 * Variants are shown in one size and sizes in one variant, so six and four make ten buttons
 * instead of the 24 of a full grid. A flaw that needs a certain pair, such as a small destructive
 * button, would not show here. Busy and disabled are shown once, on the default variant.
 */
function Buttons() {
  // A fragment, so that both shelves are direct children of the main column and get its gap like
  // the others. The copy button holds nothing but an icon, so its label is the only name it has.
  // The last card tests the button behaviour on free content, with its look coming from the
  // classes given here.
  return (
    <>
      <Shelf title="Buttons">
        {VARIANTS.map((variant) => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
        <Button busy>Busy</Button>
        <Button disabled>Disabled</Button>
      </Shelf>
      <Shelf title="Sizes">
        {(["xs", "sm", "default", "lg"] as const).map((size) => (
          <Button key={size} size={size}>
            <Play />
            {size}
          </Button>
        ))}
        <Button size="icon" variant="outline" aria-label="Copy">
          <Copy />
        </Button>
        <ButtonGroup>
          <Button variant="outline">One-shot</Button>
          <Button variant="outline">Loop</Button>
        </ButtonGroup>
        <InteractiveCardButton className="surface px-4 py-3">
          A card that is a button
        </InteractiveCardButton>
      </Shelf>
    </>
  );
}

/**
 * Inputs have default values and stay editable, whereas the switches get a fixed state without a
 * handler, so a press leaves them as drawn. The invalid input differs from the filled one by its
 * ARIA attribute alone, which therefore has to bring about the look as well.
 */
function Fields() {
  // Size and variant of a select go together here: "editor" takes the variant of the same name,
  // while "sm" and "default" both take the default one. Each starts at "minor" and so reads "A
  // minor" without being opened. The collapsible starts open for the same reason: its content
  // would otherwise be absent from the first view.
  return (
    <>
      <Shelf title="Fields">
        <Input className="w-44" placeholder="Empty" />
        <Input className="w-44" defaultValue="Filled" />
        <Input className="w-44" defaultValue="Invalid" aria-invalid />
        <Input className="w-44" defaultValue="Disabled" disabled />
        <Textarea placeholder="A dusty boom-bap loop with a walking bass…" />
      </Shelf>
      <Shelf title="Choices">
        {(["sm", "default", "editor"] as const).map((size) => (
          <Select key={size} defaultValue="minor">
            <SelectTrigger size={size} variant={size === "editor" ? "editor" : "default"}>
              <SelectValue />
            </SelectTrigger>
            <SelectContent>
              <SelectItem value="major">C major</SelectItem>
              <SelectItem value="minor">A minor</SelectItem>
            </SelectContent>
          </Select>
        ))}
        <Switch checked={false} />
        <Switch checked />
        <Switch checked disabled />
        <Tabs defaultValue="simple">
          <TabsList>
            <TabsTrigger value="simple">Simple</TabsTrigger>
            <TabsTrigger value="advanced">Advanced</TabsTrigger>
          </TabsList>
        </Tabs>
        <Collapsible defaultOpen className="flex items-center gap-2">
          <CollapsibleTrigger asChild>
            <Button variant="ghost">Details</Button>
          </CollapsibleTrigger>
          <CollapsibleContent>120 BPM</CollapsibleContent>
        </Collapsible>
      </Shelf>
    </>
  );
}

/**
 * The areas come from the shared list, so one that is added there turns up here by itself,
 * provided that an icon exists for it.
 */
function Signals() {
  // The value of 62 leaves both the filled and the empty part of the bar in view, and the label
  // names a bar that has no text of its own. The three notices share one row by growing equally,
  // and each prints its own tone, which tells them apart without relying on colour.
  return (
    <>
      <Shelf title="Areas and signs">
        {PRODUCT_AREAS.map((area) => (
          <IconTile key={area}>
            <ProductAreaGradientIcon area={area} />
          </IconTile>
        ))}
        <Badge>Badge</Badge>
        <Skeleton className="h-8 w-32" />
        <Progress aria-label="Progress" value={62} className="w-48" />
      </Shelf>
      <Shelf title="Notices">
        {(["error", "warning", "info"] as const).map((tone) => (
          <Notice key={tone} tone={tone} className="flex-1">
            A sentence of the tone “{tone}”.
          </Notice>
        ))}
      </Shelf>
    </>
  );
}

/**
 * Menu, popover and sheet start closed and need a press on their trigger. The tooltip is held
 * open, so it shows from the first render and does not depend on the pointer. Opening one of the
 * others is left to whoever looks at the page.
 */
function Floating() {
  // Each trigger hands its role to the button inside it; without that, one button would be nested
  // in another. The menu mixes entries with an icon and inset ones without, so that their texts
  // can be compared for alignment, and its submenu brings a content panel of its own. The tooltip
  // comes last in the row and opens to the right, away from the buttons before it.
  return (
    <Shelf title="What floats">
      <Menu.DropdownMenu>
        <Menu.DropdownMenuTrigger asChild>
          <Button variant="outline">Menu</Button>
        </Menu.DropdownMenuTrigger>
        <Menu.DropdownMenuContent className="w-52">
          <Menu.DropdownMenuItem>
            <Copy />
            Duplicate
          </Menu.DropdownMenuItem>
          <Menu.DropdownMenuCheckboxItem inset checked>
            Official
          </Menu.DropdownMenuCheckboxItem>
          <Menu.DropdownMenuItem inset disabled>
            Disabled
          </Menu.DropdownMenuItem>
          <Menu.DropdownMenuSub>
            <Menu.DropdownMenuSubTrigger>
              <Download />
              Export
            </Menu.DropdownMenuSubTrigger>
            <Menu.DropdownMenuSubContent>
              <Menu.DropdownMenuItem>WAV</Menu.DropdownMenuItem>
            </Menu.DropdownMenuSubContent>
          </Menu.DropdownMenuSub>
          <Menu.DropdownMenuSeparator />
          <Menu.DropdownMenuItem variant="destructive">
            <Trash2 />
            Delete
          </Menu.DropdownMenuItem>
        </Menu.DropdownMenuContent>
      </Menu.DropdownMenu>
      <Popover>
        <PopoverTrigger asChild>
          <Button variant="outline">Popover</Button>
        </PopoverTrigger>
        <PopoverContent>
          <PopoverHeader>
            <PopoverTitle>Tempo</PopoverTitle>
            <p className="help-text">From 40 to 240 beats a minute.</p>
          </PopoverHeader>
          <Input defaultValue="120" />
        </PopoverContent>
      </Popover>
      <Sheet>
        <SheetTrigger asChild>
          <Button variant="outline">Sheet</Button>
        </SheetTrigger>
        <SheetContent>
          <SheetHeader>
            <SheetTitle>A sheet</SheetTitle>
            <SheetDescription>It slides in from the edge of the window.</SheetDescription>
          </SheetHeader>
        </SheetContent>
      </Sheet>
      <Tooltip open>
        <TooltipTrigger asChild>
          <Button variant="outline">Tooltip</Button>
        </TooltipTrigger>
        <TooltipContent side="right">A few words</TooltipContent>
      </Tooltip>
    </Shelf>
  );
}

import { Disc3, FileImage, FolderArchive, FolderOpen } from 'lucide-react'

export const SOURCE_ICONS = { folder: FolderOpen, file: FileImage, zip: FolderArchive, cd: Disc3 }
